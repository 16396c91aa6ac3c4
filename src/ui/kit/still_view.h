#pragma once

#include <string_view>

#include "components/prelude.h"
#include "engine/drawables.h"

namespace treadline {

/// Screens that are wider by height than this show more of the world at their sides.
constexpr float WidestStillView = 16.0f / 9;

/// For scenes without a level: looks at the point 0, 0 and hears what is there. It shows at least this width of the
/// world.
Object& AddStillCamera(Scene& scene, float width = 37);

/// Fills the view with a picture, whatever its shape. `foot`: this share of the picture's height, counted from below,
/// lies at the lower edge of the view.
SpriteDrawable& AddBackdrop(Scene& scene, std::string_view sprite, float foot = 0);

}  // namespace treadline
