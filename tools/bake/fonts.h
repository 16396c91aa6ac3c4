#pragma once

#include "output.h"

namespace bake {

/// What fonts.txt lists. Large fonts keep only the letters of one language; a font for titles gets those it lacks.
void BakeFonts(const Path& content, Output&);

}  // namespace bake
