#pragma once

#include <cstdint>
#include <vector>

struct FT_Outline_;

namespace engine {

/// A picture of a letter that holds how far each texel is from the outline: 0 is 8 texels outside, 128 the outline
/// itself, 255 8 texels inside. Rows go from the bottom up.
struct LetterField {
  static constexpr int Reach = 8;
  int left = 0, bottom = 0, width = 0, height = 0;  // in texels, from where the letter stands on its line
  std::vector<uint8_t> texels;
};

/// Nothing for a letter without ink. Fonts may draw a letter with strokes that cross each other.
LetterField MakeLetterField(const FT_Outline_&);

}  // namespace engine
