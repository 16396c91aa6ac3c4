#pragma once

#include <algorithm>
#include <cmath>
#include <functional>
#include <type_traits>
#include <utility>

namespace treadline {

/// Rolls a shown number towards its target, which may change on the way. It ends exactly there.
template <class Number>
class CountingTween {
 public:
  /// What share of the rest is made up for in a second.
  float Speed = 3;
  /// It stands still while this says no.
  std::function<bool()> Enabled;
  std::function<void(Number shown, Number amount)> OnRepaint;
  std::function<void()> OnFinish;

  Number Amount() const { return amount_; }
  Number Shown() const {
    if constexpr (std::is_integral_v<Number>)
      return amount_ - static_cast<Number>(behind_ < 0 ? std::floor(behind_) : std::ceil(behind_));
    else
      return amount_ - behind_;
  }
  /// Goes on from the number that is shown.
  void SetAmount(Number amount) {
    behind_ += static_cast<float>(amount - amount_);
    const bool isNew = std::exchange(amount_, amount) != amount;
    if (!isNew && behind_ == 0) Repaint();
  }
  /// Once a frame, by the clock that counts here.
  void Advance(float seconds) {
    constexpr float Enough = std::is_integral_v<Number> ? 1 : 0.0001f;
    if (behind_ == 0 || (Enabled && !Enabled())) return;
    behind_ -= behind_ * std::clamp(seconds * Speed, 0.0f, 1.0f);
    if (std::abs(behind_) < Enough) return Stop();
    Repaint();
  }
  /// Shows the target at once.
  void Stop() {
    behind_ = 0;
    Repaint();
    if (OnFinish) OnFinish();
  }

 private:
  void Repaint() const {
    if (OnRepaint) OnRepaint(Shown(), amount_);
  }
  Number amount_ = 0;
  float behind_ = 0;
};
using FloatTween = CountingTween<float>;
using IntTween = CountingTween<int>;

}  // namespace treadline
