#pragma once

#include "components/prelude.h"

namespace treadline {

/// The run so far in figures, at the left edge of a screen. Only developers see it.
void AddLevelStats(Object& screen);

}  // namespace treadline
