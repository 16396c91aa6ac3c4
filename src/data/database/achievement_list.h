#pragma once

#include <span>
#include <string_view>
#include <variant>

#include "components/enums.h"
#include "engine/localized_text.h"

namespace treadline {

// What an achievement is given for. Levels count from 0.

/// The level was opened.
struct AchievementLevelStart {
  CampaignTypeEnum CampaignType;
  int LevelId;
};
/// The level was won.
struct AchievementLevelEnd {
  CampaignTypeEnum CampaignType;
  int LevelId;
};
/// Such an enemy has come into view. It was met by every winner of the level.
struct AchievementSeen {
  EnemyTypeEnum EnemyType;
  CampaignTypeEnum FirstMapCampaignType;
  int FirstMapId;
};
/// So many hits by such an enemy were survived.
struct AchievementHitBy {
  EnemyTypeEnum EnemyType;
  int Count;
};
/// So many tanks were lost to such an enemy.
struct AchievementKilledBy {
  EnemyTypeEnum EnemyType;
  int Count;
};
/// So many tanks have so many kinds of upgrade at this step; 0 is the last one.
struct AchievementUpgradePurchased {
  int TankCount, UpgradeCount, Level;
};

/// What the game services of the platforms call an achievement. Players have it there under this name, so it stays.
struct AchievementPlatformIds {
  std::string_view GooglePlay, Apple = {};
};

struct AchievementDatabaseEntry {
  int Id;  // stands in saves: never given to another one
  treadline::AchievementPlatformIds AchievementPlatformIds;
  std::string_view UIImage;
  engine::TextKey HeaderText, TaskText;  // the second takes the number of times, if there is one
  std::variant<AchievementLevelStart, AchievementLevelEnd, AchievementSeen, AchievementHitBy, AchievementKilledBy,
               AchievementUpgradePurchased>
      Task;
};

struct AchievementDatabase {
  static std::span<const AchievementDatabaseEntry> Entries();
  /// None for one that an older or newer version of the game has.
  static const AchievementDatabaseEntry* Find(int id);
};

}  // namespace treadline
