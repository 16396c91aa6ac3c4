#pragma once

#include <span>

#include "names.h"

/// Names the pairs of levels whose fights follow each other in the same way; the exit code tells whether there are any.
int FindTwins(std::span<const LevelText> levels);
