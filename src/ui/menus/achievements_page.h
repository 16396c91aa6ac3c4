#pragma once

namespace treadline {

/// Provides a game service for devices without one: the player is always signed in, and a page of the game itself shows
/// the achievements.
void ProvideLocalGameService();

}  // namespace treadline
