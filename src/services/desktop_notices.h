#pragma once

namespace treadline {

/// Reminders go to the desktop while the game runs and the player looks at something else. Nothing is said while the
/// game is closed.
void ProvideDesktopNotices();

}  // namespace treadline
