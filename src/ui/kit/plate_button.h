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

/// A slider or a switch with the same frame.
template <class Control>
class Framed final : public Control {
 public:
  Ref<Object> Frame;

 protected:
  void StateChanged(Selectable::State state) override {
    Control::StateChanged(state);
    if (Frame) Frame->SetActive(state == Selectable::State::Selected);
  }
};

}  // namespace treadline
