#pragma once

#include <vector>

#include "authoring/entity_listener.h"

namespace treadline {

/// An enemy that holds a wall across the road. It rises when the enemy comes into view, and sinks when he falls.
class WallGuardBehaviour final : public Component, public IEntityListener {
 public:
  static constexpr float Before = 6;
  std::vector<Entity> AreaObstacles;
  void OnLinkEntity(Entity entity) override { entity.Set<WallGuardBehaviour>(*this); }
};

}  // namespace treadline
