#pragma once

#include "authoring/entity_initializer.h"
#include "engine/ui.h"

namespace treadline {

/// Makes the button on the same object publish a message, which opens a screen.
template <auto Message>
class PublishButton final : public WorldAuthoringBehaviour {
 public:
  void Created() override {
    Owner().template Find<Button>()->clicked.AddListener([this] {
      if (world) world.Publish(Message);
    });
  }
};

}  // namespace treadline
