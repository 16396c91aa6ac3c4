#pragma once

#include <span>
#include <string>

#include "app/autoplay.h"
#include "names.h"

/// "tools/levels play ardennek/6-9 --seeds 8 --jobs 6 --hand person": plays levels with each hand and says what they
/// were like. The exit code tells whether all keep the limits.
int PlayLevels(std::span<const LevelText> levels, std::span<const treadline::Player> hands, int seeds, int jobs);
