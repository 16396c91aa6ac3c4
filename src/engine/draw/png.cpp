#include "engine/draw/png.h"

#include <png.h>

#include <algorithm>
#include <span>

namespace engine {

/// Returns the pixels without premultiplied alpha, with three or four channels.
static std::vector<uint8_t> UnpremultipliedBytes(std::span<const uint8_t> rgba, bool withAlpha) {
  std::vector<uint8_t> bytes;
  bytes.reserve(rgba.size());
  for (size_t i = 0; i < rgba.size(); i += 4) {
    const unsigned alpha = withAlpha ? rgba[i + 3] : 255;
    for (const unsigned color : rgba.subspan(i, 3))
      bytes.push_back(static_cast<uint8_t>(alpha == 0 ? 0 : std::min(255u, (color * 255u + alpha / 2) / alpha)));
    if (withAlpha) bytes.push_back(rgba[i + 3]);
  }
  return bytes;
}

std::vector<uint8_t> WritePng(const Pixels& pixels, bool withAlpha) {
  const auto width = static_cast<size_t>(std::max(pixels.width, 0)),
             height = static_cast<size_t>(std::max(pixels.height, 0));
  if (width == 0 || height == 0 || pixels.rgba.size() != width * height * 4) return {};
  const std::vector<uint8_t> bytes = UnpremultipliedBytes(pixels.rgba, withAlpha);
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = static_cast<png_uint_32>(width);
  image.height = static_cast<png_uint_32>(height);
  image.format = withAlpha ? PNG_FORMAT_RGBA : PNG_FORMAT_RGB;
  image.flags = PNG_IMAGE_FLAG_FAST;
  png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
  std::vector<uint8_t> file(size);
  const auto rowOffset = -static_cast<png_int_32>(bytes.size() / height);  // negative: the first row is the bottom one
  if (!png_image_write_to_memory(&image, file.data(), &size, 0, bytes.data(), rowOffset, nullptr)) return {};
  file.resize(size);
  return file;
}

}  // namespace engine
