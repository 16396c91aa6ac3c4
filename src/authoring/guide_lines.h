#pragma once

#include "components/prelude.h"
#include "engine/scene.h"

namespace treadline {

/// Lines that the makers of a scene see over it with F2, and players never.
struct IGuideLines {
  virtual ~IGuideLines() = default;
  /// Once per frame while they are wanted.
  virtual void DrawGuideLines() const = 0;
};

void DrawGuideLine(Vec3 from, Vec3 to, Color color);
void DrawGuideCircle(Vec3 middle, float radius, Color color);

}  // namespace treadline
