#include "game/common/ground.h"

#include <array>

#include "engine/engine.h"

namespace treadline {

std::optional<RayHit> GroundBelow(Vec2 from, float range, int layer) {
  std::array<RayHit, 1> hit;
  const auto& physics = Engine::Current().Get<Physics>();
  if (physics.CastRay(from, {0, -1}, range, {LayerBit(layer)}, hit) == 0) return {};
  return hit[0];
}

std::optional<float> GroundAt(float x) {
  constexpr float RayStartHeight = 500;
  const auto ground = GroundBelow({x, RayStartHeight});
  return ground ? std::optional(ground->point.y) : std::nullopt;
}

}  // namespace treadline
