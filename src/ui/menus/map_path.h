#pragma once

#include <span>
#include <vector>

#include "core/vec.h"

namespace treadline {

/// The road of a map: a soft line through the places of its levels.
class PathProvider {
 public:
  static constexpr float PATH_UNIT = 0.1f;  // between two points of a finished road

  /// The same points with one more before the first and one behind the last.
  static std::vector<core::Vec3> SplinePointGenerator(std::span<const core::Vec3> path);
  /// The point at a share of the way from the second point to the last but one.
  static core::Vec3 Interpolation(std::span<const core::Vec3> points, float t);
  /// Points at equal distances along the line.
  static std::vector<core::Vec3> NormalizePathPoints(std::span<const core::Vec3> path);
};

}  // namespace treadline
