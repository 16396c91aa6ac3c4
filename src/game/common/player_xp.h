#pragma once

#include <optional>

#include "components/level.h"
#include "components/prelude.h"

namespace treadline {

/// The player's experience: what kills are worth, how much each level takes, and what reaching one pays.
class PlayerXpUtility {
 public:
  static constexpr int BASE_XP_PER_KILL = 20, START_LEVEL = 1, LEVEL_UP_REWARD = 3;
  struct State {
    int Level = START_LEVEL, Xp = 0;  // gathered inside the level
  };
  struct LevelUp {
    int Level, Premium;
  };

  static float Multiplier(LevelDifficultyEnum difficulty);
  static int XpPerKill(float multiplier);
  /// To leave this level.
  static int RequiredXp(int level);
  static constexpr int LevelUpReward(int /*reachedLevel*/) { return LEVEL_UP_REWARD; }
  /// Answers with the premium currency for all levels gained.
  static int AddXp(State& state, int gained);
  /// None when the run's experience reached no new level.
  static std::optional<LevelUp> TryGetLevelUp(const PlayerXpRewardComponent& reward);
  static State Read(Entity player);
  /// Writes down what the kills of this run are worth.
  static void SetReward(World world, const World& playerWorld, const ecs::EntitySet& sceneInfo);
  /// The same for a completion that shows all rewards: always a new level and half of the next.
  static void SetShowcaseReward(World world, const World& playerWorld);
};

/// The player's own record; none before there is a save.
Entity FindPlayer(const World& playerWorld);

}  // namespace treadline
