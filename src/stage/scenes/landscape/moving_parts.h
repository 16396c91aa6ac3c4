#pragma once

#include <string_view>
#include <vector>

#include "components/prelude.h"
#include "engine/drawables.h"

namespace treadline {

/// What moves about a drawing: a cow chews, a signal falls, sails turn.
struct MovingPart {
  std::string_view drawing;
  const char* name;  // of the part's own drawing, in the same sheet; it swings about its pivot
  Vec2 place;        // of that, from the pivot of the drawing
};
std::vector<MovingPart> MovingPartsOf(std::string_view drawing);

/// Adds them to a picture of this drawing, in the same air and light.
void AddMovingParts(const SpriteDrawable& picture, std::string_view drawing);

}  // namespace treadline
