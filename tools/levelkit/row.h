#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "names.h"

/// Plays levels one after the other as a person of average skill with a new save: kits, shells and money stay, they buy
/// what they can, no video is seen, and a lost level is tried again. Tells of each level how often; the exit code says
/// whether the end was reached without trying any too often. The save stays in the folder `kept`, if one is named, and
/// a later row goes on with it.
int PlayRow(std::span<const LevelText> levels, uint64_t seed, const std::string& kept);
