#pragma once

#include "files.h"
#include "output.h"

namespace bake {

/// Generates a clip for each line of clips.txt: its key, its length in seconds, its name, and the speaker of a voice
/// line. A clip without a recipe is silence of that length.
void BakeSounds(const Path& sounds, const Cache&, Output&);

}  // namespace bake
