#pragma once

#include "components/enums.h"
#include "components/prelude.h"

namespace treadline {

/// Shells that one shot costs: the bigger the tank, the more.
class AmmoCostUtility {
 public:
  static constexpr int UsualCost = 2;

  static int GetAmmoCost(Entity databaseTank);
  static int GetShotCost(Entity levelTank);
  static int GetActiveAmmoCost(Entity playerRecord);
  static int GetPlayerShotCost(const ecs::EntitySet& players, Entity playerRecord);
  static bool CanAffordShot(int stock, int cost) { return stock >= cost; }
  static int GetUsableShots(int stock, int cost) { return cost <= 0 ? stock : stock / cost; }
  /// How the records were priced: cheap ones 1, the campaign's last 3, the others 2.
  static int GetDefaultAmmoCost(int shopOrder, int lastShopOrder);
};

/// What a video gives when shells run out: the same number of shots whatever one costs. `kind` is the record of the
/// shells in the database.
class AmmoRefillRewardUtility {
 public:
  static bool IsRefillable(BulletTypeEnum type) { return type != BulletTypeEnum::Smoke; }
  static int GetShots(Entity kind);
  static int GetAmount(Entity kind, int shotCost) { return shotCost * GetShots(kind); }
};

}  // namespace treadline
