#pragma once

#include <cstdint>

#include "diary.h"
#include "names.h"
#include "players/autoplay.h"

/// Plays a level once, with the tank that it is made for and few repair kits.
RunRecord PlayLevel(const LevelText& level, treadline::Player player, uint64_t seed);
