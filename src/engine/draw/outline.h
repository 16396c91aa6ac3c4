#pragma once

#include <array>
#include <span>
#include <vector>

#include "engine/forward.h"

namespace engine {

/// A piece of an outline without dents, counter-clockwise, small enough for the physics library.
struct ConvexPiece {
  static constexpr int MaxPoints = 8;
  std::array<Vec2, MaxPoints> points{};
  int count = 0;
  std::span<const Vec2> Points() const { return {points.data(), static_cast<size_t>(count)}; }
};

/// Cuts any simple outline, given in either direction, into pieces without dents. Nothing for one without area.
std::vector<ConvexPiece> CutOutline(std::span<const Vec2> outline);

/// Positive when the points go around counter-clockwise.
float SignedArea(std::span<const Vec2> points);

}  // namespace engine
