#pragma once

#include "components/prelude.h"

namespace treadline {

/// Keeps a tank from rolling out of where it belongs.
class OutwardVelocityUtility {
 public:
  /// Takes away its motion to the right (+1) or to the left (-1), that of the wheels as well.
  static void Stop(Entity entity, float direction);
  /// The same velocity without what leads there.
  static Vec2 ClampOutward(Vec2 velocity, float direction) {
    return velocity.x * direction > 0 ? Vec2(0, velocity.y) : velocity;
  }
};

}  // namespace treadline
