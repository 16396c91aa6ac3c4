#pragma once

#include <algorithm>
#include <memory>

#include "engine/texture.h"
#include "toolbox/forward.h"

namespace toolbox {

/// Creates a texture that is filled with a single color. Its pixels have premultiplied alpha.
inline std::shared_ptr<Texture> CreateImage(Color color, int width, int height) {
  Pixels pixels{width, height, /*repeats=*/false, {}};
  const auto byte = [&](float channel) {
    return static_cast<uint8_t>(std::clamp(channel * color.a, 0.0f, 1.0f) * 255 + 0.5f);
  };
  const std::array<uint8_t, 4> pixel{byte(color.r), byte(color.g), byte(color.b), /*alpha*/ byte(1)};
  for (int i = 0; i < width * height; ++i) pixels.rgba.insert(pixels.rgba.end(), pixel.begin(), pixel.end());
  return Texture::Make(std::move(pixels));
}

}  // namespace toolbox
