#pragma once

namespace treadline {

/// The scene "sandbox", where new features of the engine are tried: a tank on hills, a ball, sounds and buttons.
void RegisterSandbox();

}  // namespace treadline
