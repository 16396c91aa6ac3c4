#pragma once

#include <cstdlib>

/// Whether the long tests run to their end, as "./check --all" asks.
inline bool RunsInFull() { return std::getenv("TREADLINE_TESTS") != nullptr; }
