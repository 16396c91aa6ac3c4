#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "components/enums.h"
#include "components/prelude.h"

namespace treadline {

/// How hard a level is for the tank that the player would take there.
class LevelDifficultyUtility {
 public:
  /// Hit points, damage and rate of fire in one number.
  static float TankPower(Entity tank, Entity hpUpgrade, Entity reloadUpgrade);
  /// Of a tank of the player, with the upgrades in force.
  static float PowerOf(Entity tank);
  static float SelectedTankPower(const World& playerWorld, CampaignTypeEnum campaign);
  /// One that the player owns is stronger than the chosen one.
  static bool HasStrongerTank(const World& playerWorld, CampaignTypeEnum campaign);
  /// Of the tank's power to the power that the level asks for.
  static LevelDifficultyEnum FromRatio(float ratio);
  /// None for levels that ask for nothing.
  static std::optional<LevelDifficultyEnum> TryGetDifficulty(const World& playerWorld, CampaignTypeEnum campaign,
                                                             int level);
  static std::optional<LevelDifficultyEnum> TryGetSceneDifficulty(const World& playerWorld,
                                                                  const ecs::EntitySet& sceneInfo);
  static std::string Label(LevelDifficultyEnum difficulty);
  static engine::Color Color(LevelDifficultyEnum difficulty);
};

}  // namespace treadline
