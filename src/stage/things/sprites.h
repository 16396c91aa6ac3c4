#pragma once

#include <string_view>

#include "engine/drawables.h"

namespace treadline {

/// Adds a sprite from a sheet to the object. Higher orders are drawn in front.
engine::SpriteDrawable& AddSprite(engine::Object& object, std::string_view sheet, std::string_view name, int order);

}  // namespace treadline
