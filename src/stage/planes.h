#pragma once

namespace treadline {

/// Planes of three air forces and the bomb that they drop.
void RegisterPlanes();

}  // namespace treadline
