#pragma once

namespace treadline {

/// Everything that guns fire.
void RegisterShells();

}  // namespace treadline
