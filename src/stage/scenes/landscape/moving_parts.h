#pragma once

#include "components/prelude.h"
#include "engine/drawables.h"

namespace treadline {

/// What moves about a sight: a cow chews, a signal falls. In the same air and light as the sight itself.
void AddMovingParts(const SpriteDrawable& sight);

}  // namespace treadline
