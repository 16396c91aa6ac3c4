#pragma once

#include <functional>
#include <memory>

#include "components/prelude.h"
#include "engine/ui.h"

namespace treadline {

/// A plate of painted steel. It sinks when it is pressed, and an amber frame shows where the keys are.
class PlateButton final : public Button {
 public:
  std::shared_ptr<Sprite> Up, Down, Off;
  /// What stands on the plate goes down with it.
  Ref<Object> Face, Frame;
  /// What arrow keys do while it is selected; true keeps the selection here.
  std::function<bool(Vec2)> Steer;
  bool OnMove(Vec2 direction) override { return Steer && Steer(direction); }
  /// After other pictures were given to it.
  void ShowPlate() { StateChanged(Shown()); }

 protected:
  void StateChanged(State state) override;
};

/// A slider with the same frame.
class FramedSlider final : public Slider {
 public:
  Ref<Object> Frame;

 protected:
  void StateChanged(State state) override {
    Slider::StateChanged(state);
    if (Frame) Frame->SetActive(state == State::Selected);
  }
};

}  // namespace treadline
