#include "app/hands.h"

#include <cmath>

#include <SDL_gamecontroller.h>
#include <SDL_scancode.h>
#include <glm/geometric.hpp>

#include "components/aiming.h"
#include "components/unit.h"
#include "engine/engine.h"
#include "ui/hud/attack_button.h"
#include "ui/hud/joystick.h"
#include "ui/hud/repair.h"

namespace treadline {

namespace {

/// What is held or not, with its button on a gamepad and its key.
constexpr struct {
  bool Hands::*wish;
  int button;
  Key key;
} Buttons[] = {
    {&Hands::fire, SDL_CONTROLLER_BUTTON_A, SDL_SCANCODE_SPACE},
    {&Hands::repair, SDL_CONTROLLER_BUTTON_X, SDL_SCANCODE_F},
    {&Hands::changeShells, SDL_CONTROLLER_BUTTON_Y, SDL_SCANCODE_Q},
    {&Hands::tap, SDL_CONTROLLER_BUTTON_LEFTSHOULDER, SDL_SCANCODE_X},
    {&Hands::smoke, SDL_CONTROLLER_BUTTON_B, SDL_SCANCODE_C},
};

Input& Inputs() { return Engine::Current().Get<Input>(); }

/// From the middle of the widget, in halves of its size.
Vec2 PixelOn(const UiRect& widget, Vec2 from = {}) {
  const auto corners = widget.WorldCorners();
  const Vec2 low(corners[0]), high(corners[2]);
  return low + (high - low) * (from + 1.0f) / 2.0f;
}

template <class Widget>
std::optional<Vec2> PixelOf(const World& level, bool isWanted) {
  if (!isWanted || !level.HasSingleton<Widget>()) return {};
  const Object& widget = level.GetSingleton<Widget>()->Owner();
  const auto* motion = widget.template Find<GUIAnimator>();
  if (motion && motion->Percentage() < 1) return {};  // a finger waits until it stands there
  return PixelOn(*widget.template Find<UiRect>());
}

}  // namespace

void PlayerDevice::Move(const World& level, const Hands& hands) {
  if (isPressed_) Press(std::nullopt);
  if (device_ == Device::Gamepad)
    MovePad(hands);
  else if (device_ == Device::Keyboard)
    MoveKeys(level, hands);
  else
    MoveFingers(level, hands);
  last_ = hands;
}

void PlayerDevice::MovePad(const Hands& hands) {
  constexpr float DeadZone = 0.12f, Least = 0.002f;
  // A thumb that pushes up or down has that much less left for the way ahead.
  const float aim = std::abs(hands.aim) < Least && hands.fire ? Least : hands.aim;
  const Vec2 wish(hands.drive * std::sqrt(1 - aim * aim), aim);
  const float length = glm::length(wish);
  Inputs().FeedStick(length > 0 ? wish * ((length * (1 - DeadZone) + DeadZone) / length) : Vec2());
  MoveButtons(hands);
}

void PlayerDevice::HoldKey(size_t which, Key key, bool isHeld) {
  if (std::exchange(isDown_[which], isHeld) != isHeld) Inputs().FeedKey(key, isHeld);
}

/// The gun stays where keys leave it, so they are held until it points right.
void PlayerDevice::MoveKeys(const World& level, const Hands& hands) {
  constexpr float Push = 0.3f, Close = 0.02f;
  float raise = 0;
  for (const Entity tank : level.GetEntities().With<PlayerComponent>().With<AttackAimInputComponent>().AsEnumerable())
    raise = hands.aim - GetAttackAimInput(tank).Value;
  HoldKey(0, SDL_SCANCODE_D, hands.drive > Push);
  HoldKey(1, SDL_SCANCODE_A, hands.drive < -Push);
  HoldKey(2, SDL_SCANCODE_W, raise > Close);
  HoldKey(3, SDL_SCANCODE_S, raise < -Close);
  MoveButtons(hands);
}

void PlayerDevice::MoveButtons(const Hands& hands) {
  for (const auto& [wish, button, key] : Buttons) {
    const bool isHeld = hands.*wish;
    if (last_.*wish == isHeld) continue;
    if (device_ == Device::Gamepad)
      Inputs().FeedPadButton(button, isHeld);
    else
      Inputs().FeedKey(key, isHeld);
  }
}

void PlayerDevice::Touch(size_t finger, std::optional<Vec2> pixel) {
  const bool wasDown = std::exchange(isDown_[finger], pixel.has_value());
  if (!wasDown && !pixel) return;
  if (pixel) touched_[finger] = *pixel + Vec2(wasDown && touched_[finger] == *pixel ? 1 : 0);  // no finger is still
  const Phase phase = !wasDown ? Phase::Began : pixel ? Phase::Held : Phase::Ended;
  Inputs().FeedTouch({static_cast<int>(finger) + 1, touched_[finger], phase});
}

void PlayerDevice::MoveFingers(const World& level, const Hands& hands) {
  std::optional<Vec2> thumb;
  if ((hands.drive != 0 || hands.aim != 0) && level.HasSingleton<UIJoystick>()) {
    const UIJoystick& stick = *level.GetSingleton<UIJoystick>();
    const float reach = 1 - stick.Handle->Local().size.x / stick.Frame->Local().size.x;
    thumb = PixelOn(*stick.Frame, Vec2(hands.drive, hands.aim) * reach);
  }
  Touch(0, thumb);
  Touch(1, PixelOf<UIAttackButton>(level, hands.fire));
  Touch(2, PixelOf<RepairButton>(level, hands.repair));
  Touch(3, PixelOf<CaterpillarRepairButton>(level, hands.repair));
}

void PlayerDevice::Press(const Component& button) {
  Press(isPressed_ ? std::nullopt : std::optional(PixelOn(*button.Owner().Find<UiRect>())));
}

void PlayerDevice::Press(std::optional<Vec2> pixel) {
  isPressed_ = pixel.has_value();
  if (device_ == Device::Gamepad)
    Inputs().FeedPadButton(SDL_CONTROLLER_BUTTON_A, isPressed_);
  else if (device_ == Device::Keyboard)
    Inputs().FeedKey(SDL_SCANCODE_RETURN, isPressed_);
  else
    Touch(4, pixel);
}

}  // namespace treadline
