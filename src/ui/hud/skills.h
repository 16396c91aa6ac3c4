#pragma once

#include "components/ui.h"
#include "engine/ui.h"
#include "presentation/herp_element.h"
#include "ui/hud/count_label.h"
#include "ui/hud/reward_badge.h"

namespace treadline {

/// A button that spends one of a few uses.
class SkillButtonGUI : public Component, public IGUI {
 public:
  Ref<Image> Icon;
  CountLabel Count;
  void Created() override;
  void OnHide(Universe& universe) override;

 protected:
  /// Draws the button whenever its entity asks for it.
  template <class ButtonGUI>
  void Register(ButtonGUI& self, Universe& universe) {
    if (!entity_.IsAlive()) entity_ = universe.SimulationWorld.CreateEntity();
    entity_.Set<ButtonGUI>(Ref<ButtonGUI>(self));
    SetDraw(entity_, true);
  }

 private:
  void OnClick();
  Entity entity_;
};

/// Lays smoke before the tank. Without a use left, a video buys one.
class SmokeSkillButtonGUI final : public SkillButtonGUI {
 public:
  RefillBadge Refill;
  void OnShow(Universe& universe) override { Register(*this, universe); }
};

/// Calls the artillery, as often as radios were found.
class RadioButtonGUI final : public SkillButtonGUI {
 public:
  void OnShow(Universe& universe) override { Register(*this, universe); }
};

}  // namespace treadline
