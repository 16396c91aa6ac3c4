#pragma once

namespace engine {

/// For programs that look for leaks of their own: what the graphics driver loses isn't one, and its threads mustn't end
/// during the search.
void SpareDriverFromLeakSearch();

}  // namespace engine
