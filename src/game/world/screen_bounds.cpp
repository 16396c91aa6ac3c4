#include "game/world/screen_bounds.h"

#include <algorithm>
#include <limits>

#include "components/motion.h"
#include "components/visibility.h"
#include "engine/drawables.h"
#include "engine/ui.h"

namespace treadline {

std::vector<Ref<Drawable>> ScreenBoundsUtility::CollectScreenBoundsRenderers(const Object& root) {
  std::vector<Ref<Drawable>> body;
  for (Drawable* drawable : root.FindAllBelow<Drawable>()) {
    const bool isPicture = dynamic_cast<SpriteDrawable*>(drawable) || dynamic_cast<MeshDrawable*>(drawable) ||
                           dynamic_cast<ModelDrawable*>(drawable);
    if (isPicture && !drawable->Owner().FindAbove<Canvas>()) body.push_back(*drawable);
  }
  return body;
}

float ScreenBoundsUtility::GetLeftmostRendererBound(std::span<const Ref<Drawable>> renderers) {
  float left = std::numeric_limits<float>::infinity();
  for (const Ref<Drawable>& renderer : renderers) {
    if (renderer && renderer->IsActive()) {
      const Bounds bounds = renderer->WorldBounds();
      left = std::min(left, bounds.center.x - bounds.half.x);
    }
  }
  return left;
}

bool ScreenBoundsUtility::IsPartlyOnScreen(Entity unit, float rightEdge) {
  return GetPosition(unit).Value.x - rightEdge <= BoundsCheckMargin &&
         GetLeftmostRendererBound(GetScreenBoundsRenderers(unit).Value) < rightEdge;
}

}  // namespace treadline
