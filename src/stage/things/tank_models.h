#pragma once

#include "components/prelude.h"
#include "engine/drawables.h"

namespace treadline {

/// All tanks that the player can own in a campaign share one paint, so that a camouflage is put on once for all.
void ShareCampaignPaint(engine::ModelDrawable& model, Entity record);

/// Finds the patterns of all camouflages under the keys of their records.
void NameCamouflagePatterns();

/// Templates of the player's tanks on show: as they are, in the shadow while another one is chosen, and destroyed.
void RegisterTankModels();

}  // namespace treadline
