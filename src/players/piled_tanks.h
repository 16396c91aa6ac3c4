#pragma once

#include <utility>
#include <vector>

#include "components/prelude.h"

namespace treadline {

/// Watches a level for tanks of the enemy that stand on another one, on a gun or on their heads.
class PiledTanks {
 public:
  struct Pile {
    float seconds = 0, x = 0;
  };

  /// After every frame.
  void Look(const World& level, float seconds);
  /// The longest one so far, and where it was. A falling tank tilts as well, so less than a second says nothing.
  const Pile& Worst() const { return worst_; }

 private:
  std::vector<std::pair<Entity, float>> piled_;  // since when, in seconds
  Pile worst_;
};

}  // namespace treadline
