#pragma once

#include "ui/hud/count_label.h"
#include "ui/hud/reward_badge.h"
#include "ui/kit/drawn_widget.h"

namespace treadline {

/// A button that spends one of a few uses.
template <class Self>
class SkillButtonGUI : public DrawnWidget<Self> {
 public:
  Ref<Image> Icon;
  CountLabel Count;
  void OnHide(Universe& universe) override {
    DrawnWidget<Self>::OnHide(universe);
    this->Owner().SetActive(false);
  }
};

/// Lays smoke before the tank. Without a use left, a video buys one.
class SmokeSkillButtonGUI final : public SkillButtonGUI<SmokeSkillButtonGUI> {
 public:
  RefillBadge Refill;
  static void Build(Object& hud);
};

/// Calls the artillery, as often as radios were found.
class RadioButtonGUI final : public SkillButtonGUI<RadioButtonGUI> {
 public:
  static void Build(Object& hud);
};

}  // namespace treadline
