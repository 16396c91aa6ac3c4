#pragma once

#include <cstdint>
#include <string>

#include "components/prelude.h"

namespace treadline {

class AppController;

/// Begins as players do: with the logo, then the menu.
void StartGame();
/// How a level begins that is opened without the menu: with the run, in the workshop, or as for players, with the
/// commander's stories and lessons.
enum class FirstRun : uint8_t { Begins, Waits, IsTaught };
/// The short way into a scene: no services, no logo.
AppController& StartScene(std::string scene, FirstRun run = FirstRun::Begins);
/// What leads the running game; empty until the first picture has given way to it.
Ref<AppController> FindGame();
/// The shortest: the sandbox appears at once, and the game's worlds come behind it.
void StartSandbox();

}  // namespace treadline
