#pragma once

namespace treadline {

/// What is left of tanks: burnt hulls, with turrets that fly off.
void RegisterWrecks();

}  // namespace treadline
