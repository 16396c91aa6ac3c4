#pragma once

#include <cstddef>

/// How often this program has taken memory from the heap. Only programs that ask are counted.
size_t AllocationsSoFar();
