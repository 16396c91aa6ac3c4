#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace bake {

/// Colours multiplied by alpha, RGBA, rows from the top down; it may be a part of a larger drawing.
struct Picture {
  int width = 0, height = 0;
  int left = 0, top = 0;  // where it lies in the drawing
  std::vector<uint32_t> pixels;

  uint32_t& At(int x, int y) { return pixels[static_cast<size_t>(y) * width + x]; }
  uint32_t At(int x, int y) const { return pixels[static_cast<size_t>(y) * width + x]; }
};

struct Box {
  int left = 0, top = 0, right = 0, bottom = 0;
  bool IsEmpty() const { return right <= left || bottom <= top; }
  Box With(const Box& other) const;
};

/// What is not transparent.
Box InkOf(const Picture&);
/// Given in pixels of the drawing, not of the picture.
Picture Crop(const Picture&, Box);
/// The ends of a strip that is longer than its period flow into one another, so that it repeats.
Picture CrossFade(const Picture&, int period);

/// Each pixel is the mean of what it covers.
Picture ScaledDown(const Picture&, int width, int height);

std::string Store(const Picture&);
Picture Restore(std::string_view);
/// For people to look at.
void WritePng(const Picture&, const std::string& path);

}  // namespace bake
