#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "files.h"
#include "picture.h"

namespace bake {

/// One sprite on its way into a sheet.
struct Piece {
  std::string name;
  Picture picture;
  Picture overlay;                // tanks: the unpainted layer over the same pixels; else empty
  double pivotX = 0, pivotY = 0;  // in pixels of the drawing
  double pixelsPerUnit = 52;
  std::array<double, 4> slice{};  // left, bottom, right, top corner in pixels
  bool repeats = false;           // wraps around at its edges, so it stands alone
};

constexpr int SheetVersion = 1;  // raise it when the same sprites are written differently

/// Lays the sprites out on as few pages as they need, and writes them with their table. Small windows load a copy of
/// two thirds the size; what is looked at closely, such as a tank in the garage, does without one.
enum class Copies : uint8_t { One, ForSmallWindowsToo };
void WriteSheet(const Path& file, std::vector<Piece> pieces, Copies copies = Copies::ForSmallWindowsToo);

}  // namespace bake
