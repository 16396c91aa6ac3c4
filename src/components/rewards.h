#pragma once

#include <vector>

#include "components/date_time.h"
#include "components/prelude.h"

namespace treadline {

/// Stands on an entity of the application's world: which login rewards were taken, and whether one is due.
struct LoginRewardData {
  struct Claim {
    Entity Record;
    int Day;
    DateTime ClaimedDate;
  };
  std::vector<Claim> ClaimedRewards;  // by day
  bool CanClaimDailyReward = false;
};

}  // namespace treadline
