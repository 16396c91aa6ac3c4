#pragma once

#include <span>
#include <vector>

#include "components/prelude.h"

namespace engine {
class Drawable;
}

namespace treadline {

/// How much of a unit can be seen.
class ScreenBoundsUtility {
 public:
  static constexpr float BoundsCheckMargin = 10;

  /// The drawings that belong to a unit's body: no bars and no labels.
  static std::vector<Ref<Drawable>> CollectScreenBoundsRenderers(const Object& root);
  static float GetLeftmostRendererBound(std::span<const Ref<Drawable>> renderers);
  static bool IsPartlyOnScreen(Entity unit, float rightEdge);
};

}  // namespace treadline
