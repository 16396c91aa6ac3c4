#pragma once

#include <array>

#include "components/enums.h"
#include "components/prelude.h"

namespace treadline {

/// content/settings/drops.txt: what the fallen leave and crates bring, in shots where it is ammunition.
struct DropSettings {
  std::array<int, 3> TierMultipliers{1, 2, 3};
  int BazookaAmmoShots = 5, BunkerArmorPiercerShots = 2, BarrelFuel = 1;
  int AirdropAmmoShots = 5, AirdropArmorPiercerShots = 2, AirdropFuel = 2, AirdropRepair = 50, AirdropRadio = 1;
  static const DropSettings& Instance();
};
void RegisterDropSettings();

/// Later levels of a campaign give more.
class DropTierUtility {
 public:
  static int GetTierIndex(CampaignTypeEnum campaign, int level);
  /// For the level that is open; `levels` are the entities that say which one it is.
  static int GetMultiplier(const ecs::EntitySet& levels);
};

}  // namespace treadline
