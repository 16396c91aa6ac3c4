#pragma once

#include "components/prelude.h"

namespace treadline {

/// Begins the level from the garage.
struct PlayCommand {};

/// Puts the tank that the player has chosen here.
struct SpawnPlayerCommand {
  Vec3 Value;
};

/// Puts a tank of this model here, in place of the player's old one.
struct SpawnPlayerTankCommand {
  Vec3 Position;
  int64_t GUID;
};

struct PauseCommand {};
struct ResumeCommand {};

/// Starts the level over.
struct RestartCommand {};

/// Opens the map of a campaign, counted from 0.
struct GotoMapCommand {
  int Value;
};
struct GotoMenuCommand {};

/// Goes on to the next level.
struct GotoNextMapCommand {};

/// The player's tank has passed the finish.
struct MapEndReachedCommand {};

/// The level is won. With all rewards it pays as if won for the first time.
struct LevelCompletedCommand {
  bool ShowAllRewards;
};

/// The win is written down and its rewards are known.
struct LevelCompletedMessage {
  bool HasNextLevel;
  int Stars, PreviousStars;
};

/// Opens another scene. Dropped while one is being opened.
struct OpenSceneCommand {
  SharedText Scene;
};

/// The world of the next scene exists; told to the one that goes.
struct NextSimulationWorldCreated {
  World Value;
};

/// Told to a scene's world just before it ends.
struct WorldDisposed {};

}  // namespace treadline
