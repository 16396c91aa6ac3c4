#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/forward.h"

namespace engine {

/// The areas of an image that aren't transparent. Trees, tanks and barrels leave half of their rectangles transparent,
/// and drawing transparent pixels takes as long as drawing others.
class NonTransparentAreas {
 public:
  /// Examines an image with four bytes per pixel, of which the last is alpha.
  void Measure(std::span<const uint8_t> colors, int width, int height);
  std::span<const Rect> RectanglesIn(Rect part, const NonTransparentAreas* overlay) const;
  Rect BoxOf(Rect part) const;

 private:
  struct CachedRectangles {
    Rect part;
    std::vector<Rect> pieces;
  };
  bool Shows(int column, int row) const {
    return column < columns_ && row < rows_ && squares_[static_cast<size_t>(row * columns_ + column)];
  }
  std::vector<Rect> FindRectanglesIn(Rect part, const NonTransparentAreas* overlay) const;

  std::vector<uint8_t> squares_;  // row by row: 1 if a square of the image may show something
  int columns_ = 0, rows_ = 0;    // of squares
  Vec2 imageSize_{};              // in pixels
  mutable std::vector<CachedRectangles> cache_;
};

}  // namespace engine
