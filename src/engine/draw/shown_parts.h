#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/forward.h"

namespace engine {

/// Where a picture shows anything. Trees, tanks and barrels leave half of their rectangles empty, and drawing nothing
/// costs as much as drawing something.
class ShownParts {
 public:
  void Measure(std::span<const uint8_t> colors, int width, int height);
  /// A few pieces that hold all that a part of the picture shows, and maybe an overlay of the same size. All are
  /// shares: the part of the picture, the pieces of the part.
  std::span<const Rect> Of(Rect part, const ShownParts* overlay) const;
  /// The smallest box around what a part shows, as shares of the picture; without a size when it shows nothing.
  Rect BoxOf(Rect part) const;

 private:
  static constexpr int Side = 8;  // of the squares that are looked at, in pixels
  struct Known {
    Rect part;
    std::vector<Rect> pieces;
  };
  bool Shows(int column, int row) const {
    return column < columns_ && row < rows_ && squares_[static_cast<size_t>(row * columns_ + column)];
  }
  std::vector<Rect> Cut(Rect part, const ShownParts* overlay) const;

  std::vector<uint8_t> squares_;
  int columns_ = 0, rows_ = 0;
  Vec2 size_{};
  mutable std::vector<Known> known_;
};

}  // namespace engine
