#pragma once

#include "files.h"
#include "output.h"

namespace bake {

/// Turns content/art into sheets of sprites, tank parts and textures.
void BakeArt(const Path& art, const Cache&, Output&);

}  // namespace bake
