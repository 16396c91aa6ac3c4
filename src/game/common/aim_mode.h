#pragma once

#include "components/enums.h"
#include "components/prelude.h"

namespace treadline {

class PlayerAimModeUtility {
 public:
  /// The aim mode that a lesson forces, else the player's setting.
  static PlayerAimModeEnum GetEffectiveMode(const Universe& universe);
  static PlayerAimModeEnum GetPersistentMode(const World& playerWorld);
};

}  // namespace treadline
