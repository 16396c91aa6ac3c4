#pragma once

#include <string_view>

#include "engine/drawables.h"

namespace treadline {

/// Gives the object a sprite from a sheet. One with a higher order lies in front.
engine::SpriteDrawable& AddSprite(engine::Object& object, std::string_view sheet, std::string_view name, int order);

}  // namespace treadline
