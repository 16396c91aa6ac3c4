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
  bool fire = false, repair = false, changeShells = false, tap = false, smoke = false;
};

/// The device that a player has in his hands. Fingers change no shells, tap no marks and lay no smoke.
class PlayerDevice {
 public:
  explicit PlayerDevice(Device device) : device_(device) {}
  void Move(const World& level, const Hands& hands);
  /// With a finger, or the key that stands for it: down in this frame, up in the next.
  void Press(const Component& button);

 private:
  static constexpr size_t KeysOrFingers = 5;
  void MovePad(const Hands& hands);
  void MoveKeys(const World& level, const Hands& hands);
  void MoveButtons(const Hands& hands);
  void MoveFingers(const World& level, const Hands& hands);
  void HoldKey(size_t which, Key key, bool isHeld);
  void Press(std::optional<Vec2> pixel);
  void Touch(size_t finger, std::optional<Vec2> pixel);

  Device device_;
  Hands last_;
  std::array<bool, KeysOrFingers> isDown_{};
  std::array<Vec2, KeysOrFingers> touched_{};
  bool isPressed_ = false;
};

}  // namespace treadline
