#pragma once

#include <string_view>

#include "components/prelude.h"

namespace treadline {

class TrackedMessageUtility {
 public:
  /// Lets a unit say one of the game's texts, in a bubble over its bar. One that is said once in a game is not lost
  /// when the unit says something else meanwhile.
  static void PublishAboveHPBar(World world, Entity unit, std::string_view textKey, bool isSaidOnce = false);
};

}  // namespace treadline
