#pragma once

#include <memory>
#include <string>

#include "components/prelude.h"
#include "engine/scene.h"

namespace treadline {

/// A kind of ground.
struct TerrainType {
  std::string ParticleEffect;  // the template of what tracks throw up; empty: nothing
};

/// Tells on which kind of ground something drives. Beside the ground's collider.
class TerrainTypeBehaviour final : public Component {
 public:
  explicit TerrainTypeBehaviour(std::shared_ptr<const TerrainType> type) : Type(std::move(type)) {}
  std::shared_ptr<const TerrainType> Type;
};

}  // namespace treadline
