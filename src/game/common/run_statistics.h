#pragma once

#include "components/level.h"

namespace treadline {

/// Changes what is counted in this run. Outside of runs nothing is.
template <class Change>
void CountInRun(World world, const Change& change) {
  if (!HasGameplayStat(world)) return;
  GameplayStatComponent stat = GetGameplayStat(world);
  change(stat);
  SetGameplayStat(world, stat);
}

}  // namespace treadline
