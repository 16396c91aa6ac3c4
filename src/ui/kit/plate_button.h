#pragma once

#include <memory>

#include "components/prelude.h"
#include "engine/ui.h"

namespace treadline {

/// A plate of painted steel. It sinks when it is pressed, and an amber frame shows who comes with keys where he is.
class PlateButton final : public Button {
 public:
  std::shared_ptr<Sprite> Up, Down, Off;
  /// What stands on the plate goes down with it.
  Ref<Object> Face, Frame;

 protected:
  void StateChanged(State state) override;
};

}  // namespace treadline
