#pragma once

namespace treadline {

/// Registers the credits: a road without enemies, with boards beside it that name the makers of the game.
void RegisterCredits();

}  // namespace treadline
