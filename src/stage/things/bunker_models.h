#pragma once

namespace treadline {

/// The bunker with its machine gun, and its ruin.
void RegisterBunkers();

}  // namespace treadline
