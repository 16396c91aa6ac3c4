#pragma once

namespace treadline {

/// Boxes to collect, barrels that explode, rocks in the way.
void RegisterProps();

}  // namespace treadline
