#pragma once

#include "components/economy.h"

namespace treadline {

/// Keeps count of all gold the player ever gained, by where it came from.
class PremiumSourceTracker {
 public:
  using Source = int PremiumGainedBySourceComponent::*;
  static constexpr Source Play = &PremiumGainedBySourceComponent::FromPlay,
                          Rewarded = &PremiumGainedBySourceComponent::FromRewarded,
                          Offerwall = &PremiumGainedBySourceComponent::FromOfferwall,
                          LevelUp = &PremiumGainedBySourceComponent::FromLevelUp;

  static void Add(const Entity& player, Source source, int amount) {
    if (amount <= 0 || !player.IsAlive()) return;
    auto gained =
        HasPremiumGainedBySource(player) ? GetPremiumGainedBySource(player) : PremiumGainedBySourceComponent{};
    gained.*source += amount;
    SetPremiumGainedBySource(player, gained);
  }
};

}  // namespace treadline
