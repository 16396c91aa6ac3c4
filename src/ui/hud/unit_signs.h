#pragma once

#include <string_view>

#include "components/prelude.h"
#include "engine/drawables.h"

namespace treadline {

// Bars and signs float above units, in the world. From behind to the front: rings, bars, icons, numbers.
constexpr int SignOrder = 300, BarOrder = 310, IconOrder = 312, NumberOrder = 320;

/// Not drawn until it has a sprite.
SpriteDrawable& AddIcon(Object& parent, std::string_view name, Vec2 place, float size, std::string_view sprite = {});
/// A square for a shader to draw on.
MeshDrawable& AddMesh(Object& parent, float size, Color color, std::string_view shader);
/// It fills as far as its progress says.
MeshDrawable& AddRing(Object& parent, float size, Color color);

void RegisterUnitSigns();

}  // namespace treadline
