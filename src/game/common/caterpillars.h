#pragma once

#include "components/prelude.h"

namespace treadline {

/// Tracks that break, and how long they take to mend.
class CaterpillarDamageUtility {
 public:
  static constexpr float RepairDuration = 2, EnemyRepairDuration = 5, BreakChancePerMaxHPDamage = 1.5f;

  static float GetRepairDuration(Entity tank);
  static float GetBreakChance(float damage, float maxHP);
  static bool RollBreak(Entity tank, float damage);
  static void Clear(Entity tank);
};

}  // namespace treadline
