#pragma once

#include "components/enums.h"
#include "data/database/guids.h"

namespace treadline {

/// The first shells of a kind: for the lesson that gives them, and for saves that lost them.
struct TutorialBulletRewardEntry {
  BulletTypeEnum BulletType;
  int Amount, GUID;  // the latter of the kind, in the database
};
struct TutorialRewardManager {
  static constexpr TutorialBulletRewardEntry ArmorPiercerReward{BulletTypeEnum::ArmorPiercer, 10,
                                                                GUIDConstants::BULLET___ARMORPIERCER};
  static constexpr TutorialBulletRewardEntry SmokeShellReward{BulletTypeEnum::Smoke, 10, GUIDConstants::BULLET___SMOKE};
};

}  // namespace treadline
