#pragma once

#include "components/enums.h"
#include "components/prelude.h"

namespace treadline {

/// Gives the player the weakest tank that a level's table asks for, as if it had been bought for the level, and full
/// stores of shells.
void ChooseReferenceTank(World& playerWorld, CampaignTypeEnum campaign, int level);

}  // namespace treadline
