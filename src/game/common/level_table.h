#pragma once

#include <span>

#include "components/enums.h"

namespace treadline {

/// What a level asks of the tank, and how much damage still earns three and two stars with that many hit points.
struct LevelRow {
  int requiredPower, threeStarMaxDamage, twoStarMaxDamage, referenceMaxHP;
};

/// A row for each level of a campaign; none for what is no campaign.
std::span<const LevelRow> LevelsOf(CampaignTypeEnum campaign);

}  // namespace treadline
