#include "engine/draw/png.h"

#include <png.h>

#include <algorithm>

namespace engine {

std::vector<uint8_t> WritePng(const Pixels& pixels, bool withAlpha) {
  const auto width = static_cast<size_t>(std::max(pixels.width, 0)),
             height = static_cast<size_t>(std::max(pixels.height, 0));
  if (width == 0 || height == 0 || pixels.rgba.size() != width * height * 4) return {};
  const size_t channels = withAlpha ? 4 : 3;
  std::vector<uint8_t> bytes;  // unlike `pixels.rgba`, not premultiplied by alpha
  bytes.reserve(width * height * channels);
  for (size_t i = 0; i < width * height; ++i) {
    const uint8_t* pixel = &pixels.rgba[i * 4];
    const unsigned alpha = withAlpha ? pixel[3] : 255;
    const auto divideByAlpha = [alpha](unsigned value) {
      return static_cast<uint8_t>(alpha == 0 ? 0 : std::min(255u, (value * 255u + alpha / 2) / alpha));
    };
    for (size_t channel = 0; channel < 3; ++channel) bytes.push_back(divideByAlpha(pixel[channel]));
    if (withAlpha) bytes.push_back(pixel[3]);
  }
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = static_cast<png_uint_32>(width);
  image.height = static_cast<png_uint_32>(height);
  image.format = withAlpha ? PNG_FORMAT_RGBA : PNG_FORMAT_RGB;
  image.flags = PNG_IMAGE_FLAG_FAST;
  png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
  std::vector<uint8_t> file(size);
  const auto rowOffset = -static_cast<png_int_32>(width * channels);  // negative: the first row is the bottom one
  if (!png_image_write_to_memory(&image, file.data(), &size, 0, bytes.data(), rowOffset, nullptr)) return {};
  file.resize(size);
  return file;
}

}  // namespace engine
