#pragma once

#include "components/prelude.h"

namespace treadline {

/// What grows beside the road and on it, so that tanks drive through. Those in the front row hide them up to the
/// turret.
enum class Row : uint8_t { Back, Front };
/// A sheaf of wheat that bends and stays so; there are three kinds.
void AddWheat(Scene& scene, Vec3 place, float size, int kind, Row row);
/// Sunflowers and reeds shake while something passes.
void AddSunflowers(Scene& scene, Vec3 place, float size, Row row);
void AddReeds(Scene& scene, Vec3 place, float size, Row row);

}  // namespace treadline
