#include "ui/kit/long_press.h"

#include <algorithm>

#include "engine/engine.h"

namespace treadline {

void LongPressButton::Created() {
  button_ = Owner().Find<Button>();
  button_->clicked.Keep([this] {
    if (!isHeld_) OnPress();
  });
}

void LongPressButton::OnFrame() {
  constexpr int FirstWait = 500, ShortestWait = 75;
  const bool wasHeld = isHeld_;
  isHeld_ = button_ && button_->CanInteract() && button_->Shown() == Selectable::State::Pressed;
  if (!isHeld_) return;
  if (!wasHeld) {
    wait_ = FirstWait;
    left_ = 0;
  } else {
    left_ -= Engine::Current().Now().unscaledDelta;
  }
  while (left_ <= 0 && isHeld_) {
    left_ += static_cast<float>(wait_) / 1000;
    wait_ = std::max(ShortestWait, wait_ * 8 / 10);
    OnPress();
  }
}

}  // namespace treadline
