#pragma once

#include <limits>

union SDL_Event;

namespace engine {

/// A lock screen takes the keyboard, and the desktop doesn't count that as lost focus. Volume keys take it for a
/// moment, too, so only a grab that lasts says that the player has gone.
class KeyboardGrab {
 public:
  /// Needs the events of the window system itself, SDL_SYSWMEVENT.
  void Follow(const SDL_Event&);
  bool Lasts() const;

 private:
  static constexpr double Never = std::numeric_limits<double>::infinity();
  double begin_ = Never;
};

}  // namespace engine
