#pragma once

#include "components/prelude.h"

namespace treadline {

class TankUprightUtility {
 public:
  /// Sets a tank back on its wheels, just above the ground and at rest.
  static void Upright(Entity tank);
};

}  // namespace treadline
