#pragma once

#include <string>

namespace treadline {

/// Starts the worlds and opens a scene.
void StartGame(std::string scene);

}  // namespace treadline
