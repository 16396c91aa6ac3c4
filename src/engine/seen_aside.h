#pragma once

#include "engine/scene.h"

namespace engine {

/// Shows a blended object so far from where it is, in this size and turned by so many degrees, with all that hangs on it
/// and isn't blended by itself.
void SetSeenAside(Object& object, Vec3 way, float size = 1, float degrees = 0);

}  // namespace engine
