#pragma once

#include "components/prelude.h"
#include "presentation/herp_element.h"

namespace treadline {

/// A button of a level that asks for one thing.
template <class Command>
class CommandButton final : public Component, public IGUI {
 public:
  void Created() override {
    if (auto* button = Owner().FindBelow<Button>()) button->clicked.Keep([this] { OnClick(); });
  }
  void OnShow(Universe& universe) override { world_ = universe.SimulationWorld; }
  void OnHide(Universe&) override {}
  void OnClick() const {
    if (world_) world_.Publish(Command{});
  }

 private:
  World world_;
};

using PauseButton = CommandButton<struct PauseCommand>;

}  // namespace treadline
