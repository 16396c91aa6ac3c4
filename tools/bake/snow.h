#pragma once

#include <vector>

#include "atlas.h"

namespace bake {

/// Snow that can settle on a tank: for hull, turret and barrel a picture "snow-..." whose alpha tells when it appears,
/// the thickest places first. `scale` is pixels to one drawing unit.
void AddSnow(std::vector<Piece>& pieces, double scale);

}  // namespace bake
