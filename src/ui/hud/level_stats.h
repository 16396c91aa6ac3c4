#pragma once

namespace treadline {

class Object;

/// The run so far in figures, at the left edge of a screen. Only developers see it.
void AddLevelStats(Object& screen);

}  // namespace treadline
