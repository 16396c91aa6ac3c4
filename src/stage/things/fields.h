#pragma once

#include "components/prelude.h"

namespace treadline {

/// What grows beside the road and on it, so that tanks drive through. Those in the front row hide them up to the
/// turret.
enum class Row : uint8_t { Back, Front };
struct PlantSpot {
  Vec3 Foot;
  float Size = 1;  // below 0 it is turned round
  treadline::Row Row{};
  Color Light{};
};
/// A sheaf of wheat that bends and stays so; there are three kinds.
void AddWheat(Scene& scene, const PlantSpot& spot, int kind);
/// Sunflowers and reeds shake while something passes.
void AddSunflowers(Scene& scene, const PlantSpot& spot);
void AddReeds(Scene& scene, const PlantSpot& spot);

}  // namespace treadline
