#pragma once

#include <array>
#include <optional>

#include "components/prelude.h"
#include "engine/input.h"
#include "engine/ui.h"

namespace treadline {

/// What a player does in a frame.
struct Hands {
  float drive = 0, aim = 0;  // from -1 to 1
  bool fire = false, repair = false, changeShells = false, tap = false, smoke = false, radio = false, pause = false;
};

/// The device that a player has in his hands. The mouse aims, fires and taps, beside keys that do the rest.
class PlayerDevice {
 public:
  PlayerDevice(Device device, bool hasMouse = false) : device_(device), hasMouse_(hasMouse) {}
  void Move(const World& level, const Hands& hands);
  /// With a finger, or the key that stands for it: down in this frame, up in the next.
  void Press(const Component& button);
  /// Once more where it was last pressed, whatever is there now; down, or up again.
  void PressAgain(bool isDown);
  /// The same with the trigger.
  void FireAgain(bool isDown);
  /// Holds an arrow key, or a side of the direction pad; nothing lets go.
  void Steer(Vec2 direction);
  /// With a finger or the mouse, until it is let go.
  void Drag(Vec2 pixel);
  /// Nothing is held any more.
  void LetGo();
  /// Whether it goes from button to button instead of being there at once.
  bool Steers() const { return device_ != Device::Screen && !hasMouse_; }

 private:
  static constexpr size_t KeyCount = 4;
  /// Each has a button of its own, but for the last, which taps wherever else there is something to touch.
  enum Finger : uint8_t { Thumb, OnFire, OnRepair, OnTrack, Tapping, FingerCount };
  /// What the mouse does next on a mark.
  enum class Click : uint8_t { None, LetsGo, Presses, Ends };
  void MovePad(const Hands& hands);
  void MoveKeys(const World& level, const Hands& hands);
  void MoveButtons(const Hands& hands);
  void MoveMouse(const World& level, const Hands& hands);
  void MoveFingers(const World& level, const Hands& hands);
  void HoldKey(size_t which, bool isHeld);
  void Press(std::optional<Vec2> pixel);
  void Touch(Finger finger, std::optional<Vec2> pixel);
  bool ClicksMark(const World& level, bool isWanted);
  void AimAt(Vec2 pixel, bool fires);
  void PointAt(Vec2 pixel, bool isDown);

  Device device_;
  bool hasMouse_;
  Hands last_;
  std::array<bool, KeyCount> isHeld_{};
  std::array<bool, FingerCount> isDown_{};
  std::array<Vec2, FingerCount> touched_{};
  Vec2 mouse_{}, steered_{};
  bool isMouseDown_ = false, isPressed_ = false;
  Click click_ = Click::None;
};

/// "fingers", "mouse", "keys" or "gamepad".
std::optional<PlayerDevice> DeviceNamed(std::string_view name);

}  // namespace treadline
