#include "stage/scenes/landscape/firelight.h"

#include <algorithm>
#include <cmath>

#include "stage/scenes/items/item_kind.h"

namespace treadline {

float FirelightAt(const LevelPlan& plan, float x) {
  constexpr float Bright = 3, Radius = 16;  // full firelight up to the first distance, none from the second on
  float firelight = 0;
  for (const LevelItem& item : plan.Items) {
    const bool isFire = KindOf(item) == &SightItem && (item.Has("burning") || item.Has("lit"));
    if (isFire) firelight = std::max(firelight, (Radius - std::abs(item.X - x)) / (Radius - Bright));
  }
  return std::min(firelight, 1.0f);
}

Color Illuminate(Color light, float firelight) {
  constexpr Color Flames{.64f, .5f, .38f, 1};
  const Color lit{std::max(light.r, Flames.r), std::max(light.g, Flames.g), std::max(light.b, Flames.b), light.a};
  return Mix(light, lit, firelight);
}

}  // namespace treadline
