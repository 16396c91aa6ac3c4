#include "ui/kit/button_feedback.h"

#include <algorithm>
#include <cmath>

#include "engine/engine.h"

namespace treadline {

void ButtonAnimator::OnFrame() {
  constexpr float Larger = 1.05f, PerSecond = 10, LongestStep = 0.2f, Breath = 0.2f, BreathSpeed = 10;
  const auto* button = Owner().Find<Selectable>();
  const bool isChosen = button && button->Shown() == Selectable::State::Selected;
  if (!isChosen && share_ == 0 && !PulsingOnNormal) return;
  const Time& now = Engine::Current().Now();
  const float step = std::min(PerSecond * now.unscaledDelta, LongestStep);
  if (isChosen && share_ < 1 - Breath) {
    share_ = std::min(share_ + step, 1.0f);
  } else if (isChosen || PulsingOnNormal) {
    share_ = 1 + Breath * static_cast<float>(std::sin(BreathSpeed * now.realTime));
  } else {
    share_ = std::max(share_ - step, 0.0f);
  }
  Owner().SetLocalScale(originalScale_ * (1 + (Larger - 1) * share_));
}

void MultiImageButton::StateChanged(State state) {
  if (graphics_.empty())
    for (Graphic* graphic : Owner().FindAllBelow<Graphic>()) graphics_.emplace_back(*graphic);
  if (graphics_.empty()) return;
  from_ = Mix(from_, to_, passed_);
  to_ = state == State::Disabled      ? tints.disabled
        : state == State::Pressed     ? tints.pressed
        : state == State::Highlighted ? tints.highlighted
                                      : Color{};
  passed_ = 0;
}

void MultiImageButton::OnFrame() {
  if (passed_ >= 1) return;
  passed_ = FadeSeconds > 0 ? std::min(passed_ + Engine::Current().Now().unscaledDelta / FadeSeconds, 1.0f) : 1;
  for (const Ref<Graphic>& graphic : graphics_)
    if (graphic) graphic->tint = Mix(from_, to_, passed_);
}

}  // namespace treadline
