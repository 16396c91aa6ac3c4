#pragma once

#include <vector>

#include "names.h"

/// What stands where it can't do what it is there for: boxes in the line of fire or below what comes down, walls
/// against which an enemy stands, a start on a slope. An engine must be there, with the level's drawings.
std::vector<treadline::LevelError> CheckPlacement(const LevelText& level, const treadline::LevelPlan& plan);
