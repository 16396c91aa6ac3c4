#pragma once

namespace treadline {

/// The main menu: five campaigns, each with its landscape and a tank that waits there.
void RegisterMenu();

}  // namespace treadline
