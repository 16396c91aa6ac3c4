#pragma once

namespace treadline {

/// A quiet road. Boards beside it name the makers of the game.
void RegisterCredits();

}  // namespace treadline
