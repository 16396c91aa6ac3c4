#pragma once

#include <string>

#include "engine/draw_list.h"

namespace engine {

/// Passes over a whole finished picture. Only the highest quality has them.
enum class Pass : uint8_t { Bright, Blur, Finish, Count };

/// The software driver wants full precision: it has a fast path for plain sprites that knows nothing else. Phones want
/// half.
std::string VertexSource(bool fullPrecision);
std::string FragmentSource(Shader shader, bool fullPrecision);
std::string PassVertexSource();
std::string FragmentSource(Pass pass);

}  // namespace engine
