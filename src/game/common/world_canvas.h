#pragma once

#include "authoring/entity_initializer.h"
#include "engine/ui.h"

namespace treadline {

/// The canvas on which all signs of a level stand in the world.
class WorldCanvasBehaviour final : public WorldAuthoringBehaviour {
 public:
  Ref<engine::Canvas> Canvas;
  void OnCreate(World simulationWorld) override {
    WorldAuthoringBehaviour::OnCreate(simulationWorld);
    Canvas = Owner().Find<engine::Canvas>();
    world.CreateEntity().Set<WorldCanvasBehaviour>(*this);
  }
};

}  // namespace treadline
