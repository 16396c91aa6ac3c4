#pragma once

#include <memory>

#include "authoring/entity_initializer.h"
#include "ecs/system.h"

namespace treadline {

/// Keys, mouse and gamepad drive, aim and fire. It listens before the worlds run, so that nothing waits a frame.
class KeyboardControls final : public UniverseAuthoringBehaviour {
 public:
  void OnCreate(Universe& worlds) override;

 private:
  void OnFrame() override;
  std::unique_ptr<ecs::ISystem> input_;
};

}  // namespace treadline
