#pragma once

namespace treadline {

struct ComponentCounts {
  int EntityValues = 0, EntityFlags = 0, WorldValues = 0, WorldFlags = 0;
  friend bool operator==(const ComponentCounts&, const ComponentCounts&) = default;
};

/// Makes every component type known, so that none of them has its first time in the middle of a fight.
ComponentCounts RegisterComponents();

}  // namespace treadline
