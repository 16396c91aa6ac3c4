#pragma once

namespace treadline {

/// Registers the main menu: five campaigns, each with its landscape and a tank.
void RegisterMenu();

}  // namespace treadline
