#pragma once

#include <string>

namespace treadline {

class AppController;

/// Starts the worlds and opens a scene.
AppController& StartGame(std::string scene);

}  // namespace treadline
