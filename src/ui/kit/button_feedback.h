#pragma once

#include <vector>

#include "components/prelude.h"
#include "engine/ui.h"

namespace treadline {

/// Lets the button beside it grow a little, and breathe, while keys or sticks have chosen it.
class ButtonAnimator final : public Component {
 public:
  bool PulsingOnNormal = false;  // it breathes also when it isn't chosen
  void Created() override { originalScale_ = Owner().LocalScale(); }
  void OnFrame() override;

 private:
  Vec3 originalScale_{1};
  float share_ = 0;  // of the way to its larger size
};

/// A button of several pictures and words, which get dark together.
class MultiImageButton : public Button {
 public:
  float FadeSeconds = 0.1f;
  void OnFrame() override;

 protected:
  void StateChanged(State state) override;

 private:
  std::vector<Ref<Graphic>> graphics_;
  Color from_, to_;
  float passed_ = 1;  // share of the fade
};

}  // namespace treadline
