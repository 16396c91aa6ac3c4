#include "game/play/controls.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "components/aiming.h"
#include "components/combat.h"
#include "components/driving.h"
#include "components/health.h"
#include "components/level.h"
#include "components/unit.h"
#include "engine/app.h"
#include "engine/camera.h"
#include "engine/engine.h"
#include "engine/graphics.h"
#include "engine/input.h"
#include "engine/ui.h"
#include "game/common/aim_mode.h"
#include "messages/combat.h"
#include "messages/level.h"

namespace treadline {

/// The game's keys, sticks and buttons are heard for as long as the program runs.
class AppInputSystem final : public ecs::ExecuteSystem {
 public:
  explicit AppInputSystem(Universe& universe) : ExecuteSystem(universe.AppWorld) {
    Engine::Current().Get<Input>().Map("Game").Enable();
    IsEnabled = false;
  }
};
SYSTEM(AppInputSystem)

/// Turns the actions of the map "Game" into what the player's tank is told.
///
/// A stick aims while it is held, as a thumb does on the screen. Keys move an aim that stays where it is left, and the
/// mouse aims at what it points at.
class GameInputSystem final : public ecs::ExecuteSystem {
 public:
  explicit GameInputSystem(Universe& universe)
      : ExecuteSystem(universe.SimulationWorld),
        universe_(universe),
        players_(
            world.GetEntities().With<PlayerComponent>().Without<DeadComponent>().Without<DestroyComponent>().AsSet()),
        actions_(Engine::Current().Get<Input>().Map("Game")) {
    Keep(world.Subscribe<AmmoRefillRequested>([this](const AmmoRefillRequested&) { isEmpty_ = true; }));
  }

 private:
  static constexpr float KeyAimPerSecond = 0.9f;

  void OnUpdate() override {
    if (!HasInGame(world)) return;
    if (actions_.Find("Pause").PressedNow()) TogglePause();
    if (players_.Count() != 1) return;
    const Entity player = players_.GetFirstEntity();
    if (HasInPause(world) || Engine::Current().Now().paused) return HoldFire(player);
    Drive(player);
    Aim(player);
    if (Engine::Current().Get<App>().HasFocus())
      Fire(player);
    else
      HoldFire(player);
  }

  void TogglePause() {
    if (HasInPause(world))
      world.Publish(ResumeCommand{});
    else
      world.Publish(PauseCommand{});
  }

  /// Letting go in a pause, or because another window opens, is no shot.
  void HoldFire(Entity player) {
    if (held_) SetChargingAttack(player, false);
    held_ = mouseHeld_ = false;
  }

  void Drive(Entity player) {
    const Vec2 move = actions_.Find("Move").Value();
    if (move.x != 0 || drives_) SetMoveInput(player, {{move.x, 0}});
    drives_ = move.x != 0;
  }

  /// Only what the player does now counts: a thumb on the screen may aim as well.
  void Aim(Entity player) {
    if (!HasAttackAimInput(player)) return;
    Input& input = Engine::Current().Get<Input>();
    const float stick = input.Stick().y, move = actions_.Find("Move").Value().y;
    const bool springsBack = std::exchange(stickAims_, stick != 0) && !AimsWithButton();
    if (stick != 0 || springsBack) {
      aim_ = stick;
    } else if (move != 0) {
      aim_ = std::clamp(aim_ + move * KeyAimPerSecond * Engine::Current().Now().delta, -1.0f, 1.0f);
    } else if (const auto mouse = input.HoveringMouse(); mouse && *mouse != lastMouse_) {
      lastMouse_ = *mouse;
      FollowMouse(player, *mouse);
    } else {
      return;
    }
    SetAttackAimInput(player, {aim_});
  }

  /// On its way to a button the mouse crosses the ground. Over the button the gun points again to where the mouse had
  /// rested.
  void FollowMouse(Entity player, Vec2 mouse) {
    constexpr double RestSeconds = 0.15;
    const double now = Engine::Current().Now().gameTime;
    if (now - std::exchange(mouseMovedAt_, now) > RestSeconds) restingAim_ = aim_;
    if (Engine::Current().Get<Ui>().HitsAt(mouse).empty())
      AimAt(player, mouse);
    else
      aim_ = restingAim_;
  }

  /// The input at which the barrel points to this pixel, the tilt of the hull included.
  void AimAt(Entity player, Vec2 pixel) {
    const Camera* camera = Engine::Current().Get<Graphics>().MainCamera();
    if (!camera || !HasCannonUpdater(player) || !GetCannonUpdater(player).Value) return;
    const Object& cannon = *GetCannonUpdater(player).Value.Get();
    const Vec3 screen = camera->ToScreen(cannon.Position());
    const Vec2 way = pixel - Vec2(screen);
    const float tilt = cannon.Parent() ? cannon.Parent()->Angle() : 0;
    const float angle = std::remainder(glm::degrees(std::atan2(way.y, std::abs(way.x))) - tilt, 360.0f);
    const CannonRotationLimitComponent& limit = GetCannonRotationLimit(player);
    if (limit.Up > limit.Down) aim_ = std::clamp(2 * (angle - limit.Down) / (limit.Up - limit.Down) - 1, -1.0f, 1.0f);
  }

  bool AimsWithButton() const {
    return PlayerAimModeUtility::GetEffectiveMode(universe_) == PlayerAimModeEnum::ButtonAim;
  }

  void Fire(Entity player) {
    const Input& input = Engine::Current().Get<Input>();
    bool pressed = actions_.Find("Attack").IsPressed();
    for (const Touch& touch : input.Touches()) {
      if (touch.id != 0) continue;  // fingers have the buttons on the screen; 0 is the mouse
      if (touch.phase == Phase::Began && !Engine::Current().Get<Ui>().PointerOverUi()) mouseHeld_ = true;
      if (touch.phase == Phase::Ended) mouseHeld_ = false;
      if (mouseHeld_) {
        AimAt(player, touch.pixel);
        SetAttackAimInput(player, {aim_});
      }
    }
    pressed |= mouseHeld_;
    const bool reloading = HasReloading(player);
    if (PlayerAimModeUtility::GetEffectiveMode(universe_) == PlayerAimModeEnum::Instant) {
      isEmpty_ &= pressed;  // an empty gun asks for shells once, not as long as the key is held
      if (pressed && !reloading && !isEmpty_) SetAttackInput(player, true);
    } else if (pressed) {
      SetChargingAttack(player, true);
    } else if (held_) {
      SetChargingAttack(player, false);
      if (!reloading) SetAttackInput(player, true);
    }
    held_ = pressed;
  }

  Universe universe_;
  ecs::EntitySet players_;
  ActionMap& actions_;
  float aim_ = 0, restingAim_ = 0;
  Vec2 lastMouse_{};
  double mouseMovedAt_ = 0;
  bool drives_ = false, stickAims_ = false, held_ = false, mouseHeld_ = false, isEmpty_ = false;
};

void KeyboardControls::OnCreate(Universe& worlds) {
  UniverseAuthoringBehaviour::OnCreate(worlds);
  input_ = ecs::MakeNamed<GameInputSystem>(universe);
}

void KeyboardControls::OnFrame() {
  if (input_) input_->Update();
}

}  // namespace treadline
