#pragma once

#include "files.h"
#include "output.h"

namespace bake {

/// Makes a clip for each line of clips.txt: its key, its length in seconds, and its recipe. A clip whose recipe
/// has not been written is silence of that length.
void BakeSounds(const Path& sounds, const Cache&, Output&);

}  // namespace bake
