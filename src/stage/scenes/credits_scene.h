#pragma once

namespace treadline {

/// A quiet road with a board for everybody who made the game.
void RegisterCredits();

}  // namespace treadline
