#pragma once

#include <cstdint>
#include <vector>

#include "engine/texture.h"

namespace engine {

/// A picture file with solid colours, or with the alpha of the pixels; empty when there are none.
std::vector<uint8_t> WritePng(const Pixels& pixels, bool withAlpha = false);

}  // namespace engine
