#pragma once

#include "components/prelude.h"

namespace treadline {

/// The hand on the gun of the player's tank. Keys, mouse, gamepad and the buttons on the screen say through a trigger
/// of their own what they mean; here stands when a press becomes a shot, in each way to fire, and what the aim is.
/// Where the gun points is kept on the tank alone, so that it goes on from there, whatever moved it last.
class Trigger {
 public:
  explicit Trigger(const Universe& worlds) : worlds_(worlds) {}

  /// Once a frame for as long as it is held: fires whenever the gun is loaded, or prepares the shot that flies when it
  /// is let go. Answers whether it took hold.
  bool Pull(Entity tank);
  void LetGo(Entity tank);
  /// Lets go without a shot. Answers whether one was being prepared.
  bool Drop(Entity tank);

  /// Whether a shot flies with the press, not when the trigger is let go.
  static bool FiresAtOnce(const Universe& worlds);
  /// Whether the finger that fires also raises the gun; the stick on the screen only drives then.
  static bool AimsAsItFires(const Universe& worlds);

  /// From -1, lowest, to 1.
  static float Aim(Entity tank);
  static void PointTo(Entity tank, float aim);

 private:
  static bool Fire(Entity tank);

  const Universe& worlds_;  // the owner may enter them later
  bool isCharging_ = false, hasAsked_ = false;
};

}  // namespace treadline
