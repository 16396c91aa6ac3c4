#pragma once

#include <span>

#include "findings.h"
#include "names.h"

/// Names the pairs of levels whose fights follow each other in the same way.
Findings FindTwins(std::span<const LevelText> levels);
