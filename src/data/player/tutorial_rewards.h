#pragma once

#include "components/enums.h"
#include "data/database/guids.h"

namespace treadline {

/// The first shells of a kind: given by the lesson about them, and restored in saves that have lost them.
struct TutorialBulletRewardEntry {
  BulletTypeEnum BulletType;
  int Amount, GUID;  // `GUID`: the database record of the kind
};
struct TutorialRewardManager {
  static constexpr TutorialBulletRewardEntry ArmorPiercerReward{BulletTypeEnum::ArmorPiercer, 10,
                                                                GUIDConstants::BULLET___ARMORPIERCER};
  static constexpr TutorialBulletRewardEntry SmokeShellReward{BulletTypeEnum::Smoke, 10, GUIDConstants::BULLET___SMOKE};
};

}  // namespace treadline
