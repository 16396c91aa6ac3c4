#pragma once

#include <string>

namespace treadline {

class AppController;

/// Begins as players do: with the logo, then the menu.
void StartGame();
/// The short way into a scene: no services, no logo.
AppController& StartScene(std::string scene);
/// The shortest: the sandbox appears at once, and the game's worlds come behind it.
void StartSandbox();

}  // namespace treadline
