#pragma once

namespace treadline {

/// What levels share: camera, canvas, and the line of a shot.
void RegisterLevelFrame();

}  // namespace treadline
