#pragma once

#include "components/enums.h"
#include "components/prelude.h"

namespace treadline {

class PlayerAimModeUtility {
 public:
  /// How the player aims now: as a lesson demands, else as the player likes.
  static PlayerAimModeEnum GetEffectiveMode(const Universe& universe);
  static PlayerAimModeEnum GetPersistentMode(const World& playerWorld);
};

}  // namespace treadline
