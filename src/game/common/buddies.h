#pragma once

#include "components/prelude.h"

namespace treadline {

class BuddyUtility {
 public:
  /// Allied tanks that are stuck in sight and wait for help.
  static ecs::EntitySet CreateActiveBuddySet(const World& world);
};

}  // namespace treadline
