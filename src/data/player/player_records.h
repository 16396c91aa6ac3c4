#pragma once

#include <cstdint>

#include "components/date_time.h"
#include "components/enums.h"
#include "components/prelude.h"

namespace treadline {

/// Makes trials of a level easier. Kept in the preferences and read anew each time, so a change holds at once.
struct DeveloperToggle {
  std::string_view Key;
  bool IsOnAtFirst = false, IsForDevelopersOnly = false;

  bool IsOn() const;
  void Set(bool isOn) const;
};

/// Makes and counts what the player owns and has done. What is written down here waits for the next save; the payment
/// for it asks for one.
///
/// Most records belong to the player's own one, `player`. The "Try" forms give the record that is there, or make it:
/// then they answer true.
class PlayerRecordUtility {
 public:
  static constexpr DeveloperToggle InfiniteHP{"PlayerRecordUtility.InfiniteHP"};
  static constexpr DeveloperToggle InfiniteSpeed{"PlayerRecordUtility.InfiniteSpeed"};
  static constexpr DeveloperToggle SkipAds{"PlayerRecordUtility.SkipAds", false, true};
  static constexpr DeveloperToggle InfiniteRevive{"PlayerRecordUtility.InfiniteRevive", true, true};

  /// The moment, and the midnight before it, as records keep them.
  static DateTime UtcNow();
  static DateTime UtcToday();

  /// An empty record below another one.
  static Entity CreateRecord(Entity parent);
  static Entity CreateCurrency(Entity player, CurrencyTypeEnum type, int amount);
  static bool TryCreateCurrency(Entity player, CurrencyTypeEnum type, int amount, Entity& record);
  static Entity CreateBullet(Entity player, BulletTypeEnum type, int amount, int64_t databaseGUID);
  static bool TryCreateBullet(Entity player, BulletTypeEnum type, int amount, int64_t databaseGUID, Entity& record);

  /// A locked tank with the first step of each upgrade.
  static Entity CreateTank(Entity player, int64_t tankGUID);
  static bool TryCreateTank(Entity player, int64_t tankGUID, Entity& record);
  static void UnlockTank(Entity player, int64_t tankGUID) { UnlockTank(CreateTank(player, tankGUID)); }
  static void UnlockTank(Entity tank);
  static Entity UnlockUpgrade(Entity tank, Entity databaseTank, UpgradeTypeEnum type, int level);
  static Entity UnlockUpgrade(Entity tank, UpgradeTypeEnum type, int64_t databaseUpgradeGUID);
  static Entity UnlockCamouflage(Entity player, int camouflageId, CampaignTypeEnum campaign);
  static bool TryUnlockCamouflage(Entity player, int camouflageId, CampaignTypeEnum campaign, Entity& record);

  static void CreateLoginReward(Entity player, int day);
  static void UnlockTutorial(Entity player, int tutorialId);
  static bool IsAchievementUnlocked(const World& playerWorld, int achievementId);
  static void MarkAchievementAsCompleted(Entity player, int achievementId);
  static void RecordHitBy(Entity player, EnemyTypeEnum enemy);
  static void RecordDeadBy(Entity player, EnemyTypeEnum enemy);
  static Entity SetPravikGameSeen(Entity player, int gameId);

  /// Whether the player can pay for a shop item, or a price.
  static bool CanPurchaseItem(Entity player, Entity item);
  static bool CanPurchaseItem(Entity player, CurrencyTypeEnum currency, int price);
};

}  // namespace treadline
