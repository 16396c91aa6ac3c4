#pragma once

#include <algorithm>

namespace engine {

/// Stops the game's clock for a blink, so that a heavy blow is felt. It is no pause: hands, screens and sounds go on.
class Standstill {
 public:
  /// Two at once last no longer than one.
  void Hold(double seconds) { left_ = std::max(left_, seconds); }
  /// What is left of a frame.
  double Shorten(double seconds) {
    const double held = std::min(left_, seconds);
    left_ -= held;
    return seconds - held;
  }

 private:
  double left_ = 0;
};

}  // namespace engine
