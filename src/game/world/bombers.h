#pragma once

#include "authoring/entity_listener.h"
#include "components/enums.h"
#include "engine/drawables.h"
#include "engine/physics.h"

namespace treadline {

/// A plane that waits for the tank, hunts it and lets one bomb fall. Smoke and some camouflages hide the tank from it.
class Harrowhawk final : public Component, public IEntityListener {
 public:
  Ref<Object> TriggerNode;  // the hunt begins when the tank is as far as this
  Ref<Object> AttackNode;   // the bomb below the plane
  Ref<Object> AudioNode;
  float FollowSpeed = 0.1f;  // share of the way to the tank in a sixtieth of a second
  bool UsePercentageDamage = true;
  Vec2 Damage{}, PercentageDamage{0.2f, 0.3f};  // from, to
  Ref<Object> WarningIcon;
  Entity Engine;  // its sound
  void OnLinkEntity(Entity entity) override;
  void Destroyed() override;
  /// Both are called by its flight.
  void OnAttack();
  void OnAnimEnd();

 private:
  Entity entity_;
};

/// Falls out of the distance onto the road and goes off at whatever it meets.
class HarrowhawkBomb final : public Component, public IEntityListener {
 public:
  float Duration = 1;
  Ref<Object> Icon;  // the sign of its plane
  void OnLinkEntity(Entity entity) override;
  void Set(float percentage);

 private:
  void OnFrame() override;
  void TriggerBegin(const Contact& contact) override;
  void Whistle();
  Entity entity_;
  float startPosition_ = 0, passed_ = 0, untilWhistle_ = -1;
};

/// Comes and goes, so that it catches the eye.
class HarrowhawkWarning final : public Component {
 public:
  float LerpSpeed = 4;

 private:
  void Enabled() override { phase_ = 0; }
  void OnFrame() override;
  float phase_ = 0;
};

}  // namespace treadline
