#pragma once

#include "drawing.h"
#include "output.h"

namespace bake {

/// A card for each camouflage: the first tank of its campaign, wearing it. A sheet for each campaign.
void BakeCamouflageCards(const Parts&, const Path& art, const Cache&, Output&);

}  // namespace bake
