#pragma once

#include "authoring/entity_initializer.h"
#include "game/common/finish.h"

namespace treadline {

/// The finish: once the player's tank has passed it, the level is won after a moment.
class LevelEnd final : public Component, public IFinish, public IUniverseInitializationCompletedListener {
 public:
  float Delay = 2;

  void OnUniverseInitializationCompleted(Universe& universe) override { world_ = universe.SimulationWorld; }

 private:
  void TriggerBegin(const Contact& contact) override;
  Task<> Complete();
  World world_;
  ecs::Subscription leaving_;
  bool isTriggered_ = false;
};

}  // namespace treadline
