#pragma once

#include <memory>

#include "components/prelude.h"
#include "engine/scene.h"
#include "engine/texture.h"

namespace treadline {

/// Rolls the tracks of a tank that no drive moves: one on a ship, on a map or in a picture.
class StaticCaterpillarMover final : public Component {
 private:
  void Created() override;
  void OnFrame() override;
  std::shared_ptr<Material> material_;
  float lastPosition_ = 0;
};

}  // namespace treadline
