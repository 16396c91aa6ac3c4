#pragma once

#include <cstdint>
#include <string>

namespace treadline {

class AppController;

/// Begins as players do: with the logo, then the menu.
void StartGame();
/// The short way into a scene: no services, no logo. A level begins its run at once, unless it is to wait in the
/// workshop as it does for players.
enum class FirstRun : uint8_t { Begins, Waits };
AppController& StartScene(std::string scene, FirstRun run = FirstRun::Begins);
/// The shortest: the sandbox appears at once, and the game's worlds come behind it.
void StartSandbox();

}  // namespace treadline
