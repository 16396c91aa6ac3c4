#pragma once

#include "components/enums.h"
#include "components/prelude.h"
#include "engine/ref.h"

namespace treadline {

/// Asks to be drawn anew.
FLAG(Draw)

/// Asks to be shown.
struct ShowComponent {
  float Value;
};
COMPONENT(Show, Value)

/// Asks to be hidden.
struct HideComponent {
  float Value;
};
COMPONENT(Hide, Value)

/// A button.
FLAG(Button)

/// Was tapped.
FLAG(Clicked)

/// The canvas of a screen.
FLAG(Canvas)

enum class IngameNotificationKindEnum : int32_t { Damage, Repair, Ammo, Fuel, Radio };

/// A number that floats up over a unit.
struct DisplayIngameNotification {
  int Amount = 0;
  IngameNotificationKindEnum Kind{};
  HitZoneEnum Zone{};
  BulletTypeEnum BulletType{};
  Entity Target;
};

/// From the unit to its status bar.
struct HPBarPositionComponent {
  Vec3 Value;
};
COMPONENT(HPBarPosition, Value)
SAVED(HPBarPosition)

/// The unit's status bar goes.
FLAG(RemoveHPBar)

/// Needs the player's attention.
FLAG(DisplayWarning)

/// The badge that asks for attention.
struct WarningIconComponent {
  Ref<Object> Value;
};
COMPONENT(WarningIcon, Value)

/// Warns of few shots.
FLAG(LowOnAmmoWarning)

/// Warns of no shots.
FLAG(OutOfAmmoWarning)

/// Warns of too little fuel.
FLAG(NotEnoughFuelWarning)

/// A message that something went wrong.
struct ShowErrorComponent {
  SharedText Title, Content;
};
COMPONENT(ShowError, Title, Content)

/// Seconds that the message stays.
struct ShowErrorDurationComponent {
  float Value;
};
COMPONENT(ShowErrorDuration, Value)

/// How far a transition is, from 0 to 1.
struct ProgressComponent {
  float Value;
};
COMPONENT(Progress, Value)

/// 1 towards shown, -1 towards hidden.
struct TransitionDirectionComponent {
  int Value;
};
COMPONENT(TransitionDirection, Value)

/// Seconds of a transition.
struct TransitionDurationComponent {
  float Value;
};
COMPONENT(TransitionDuration, Value)

}  // namespace treadline
