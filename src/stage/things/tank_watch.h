#pragma once

#include <optional>

#include "authoring/entity_initializer.h"
#include "components/prelude.h"

namespace treadline {

/// Where the player's tank is drawn; nothing while there is none.
std::optional<Vec2> PlaceOfTank(const World& level);

/// Something in a level that happens by the way of the player's tank.
class TankWatch : public Component, public IUniverseInitializationCompletedListener {
 protected:
  std::optional<Vec2> Tank() const { return PlaceOfTank(level_); }
  bool HasTankPassed(float x) const {
    const std::optional<Vec2> tank = Tank();
    return tank && tank->x >= x;
  }

 private:
  void OnUniverseInitializationCompleted(Universe& universe) override { level_ = universe.SimulationWorld; }
  World level_;
};

}  // namespace treadline
