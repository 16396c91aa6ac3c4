#pragma once

#include <optional>

#include "components/prelude.h"
#include "engine/physics.h"

namespace treadline {

/// Where the ground lies below a point; nothing when there is none. Decks and props are no ground.
std::optional<RayHit> GroundBelow(Vec2 from, float reach = 1000);
/// The height of the ground at x, wherever it lies.
std::optional<float> GroundAt(float x);

}  // namespace treadline
