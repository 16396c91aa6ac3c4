#pragma once

#include <span>

#include "findings.h"
#include "names.h"

/// What is wrong with the texts of levels, and on demand how hard each is and what it pays.
Findings CheckLevels(std::span<const LevelText> levels, bool isWordy = false);
