#pragma once

namespace treadline {

/// Cannons, with or without sandbags, and what is left of them.
void RegisterCannons();

}  // namespace treadline
