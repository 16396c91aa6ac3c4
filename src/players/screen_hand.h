#pragma once

#include <string>
#include <vector>

#include "players/hands.h"

namespace treadline {

/// A button, as the player sees it.
struct SeenButton {
  Ref<Selectable> Control;
  std::string Path;  // names from the root down
  /// On the screen of this name, or on a part of it.
  bool IsOn(std::string_view screen) const { return Path.find(screen) != std::string::npos; }
  bool IsGreen() const { return Wears("ui-button-buy"); }     // can be paid
  bool IsAmber() const { return Wears("ui-button-action"); }  // the way forward, and open
  bool HasBadge() const;

 private:
  bool Wears(std::string_view plate) const;
};

/// All that can be pressed now: nothing lies over it, and it is on the screen.
std::vector<SeenButton> LookAtScreen();

/// Presses one button after the other: at once with a finger or the mouse, with keys and gamepad on a way that leads
/// over others.
class ScreenHand {
 public:
  explicit ScreenHand(PlayerDevice device) : device_(device) {}
  /// After a look at it.
  void Press(Selectable& button, float seconds = 0);
  /// The same place once more, so long after the press that is under way, whatever came of that.
  void PressAgainAfter(float seconds) { framesUntilAgain_ = static_cast<int>(60 * seconds); }
  /// Draws a list upwards by it; keys and gamepad go there, and on down.
  void DrawUp(Selectable& part);
  bool IsBusy() const { return isDown_ || goal_ || drawn_ > 0 || framesUntilAgain_ > 0; }
  /// Once a frame while it is busy.
  void GoOn();
  /// How often keys or gamepad found no way to a button.
  int TimesLost() const { return timesLost_; }

 private:
  struct Tried {
    Ref<Object> from;
    Vec2 direction;
  };
  void Step();
  Vec2 WayFrom(const Object& selected) const;

  PlayerDevice device_;
  Ref<Selectable> goal_;
  std::vector<Tried> tried_;
  int frames_ = 0, timesLost_ = 0;
  int framesUntilAgain_ = 0;
  int drawn_ = 0;       // frames until a list is let go
  bool draws_ = false;  // from the goal on, in place of pressing it
  Vec2 drawnFrom_{};
  bool isDown_ = false;
};

}  // namespace treadline
