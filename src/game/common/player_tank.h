#pragma once

#include <cstdint>
#include <vector>

#include "components/enums.h"
#include "components/prelude.h"

namespace treadline {

/// The player's record of the tank chosen for a campaign; a dead entity when there is none.
Entity FindSelectedTank(const World& playerWorld, CampaignTypeEnum campaign);

/// The database record of that tank, or of the campaign's first one.
Entity SelectedTankModel(const World& playerWorld, CampaignTypeEnum campaign);

/// The upgrade levels in force for that tank, as database records: those it has bought, or the first of each kind.
std::vector<Entity> SelectedUpgrades(const World& playerWorld, CampaignTypeEnum campaign);

}  // namespace treadline
