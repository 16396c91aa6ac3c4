#pragma once

#include "components/enums.h"
#include "components/prelude.h"

namespace treadline {

/// The enemy has been seen and acts.
FLAG(Active)
SAVED(Active)

/// The enemy has not been woken yet.
FLAG(Unseen)

/// Seconds that a visible unit still waits before it acts.
struct ActivationDelayComponent {
  float Value;
};
COMPONENT(ActivationDelay, Value)

/// The unit wakes when the player's tank gets here.
struct ActivationTriggerPositionComponent {
  float Value;
};
COMPONENT(ActivationTriggerPosition, Value)

/// The enemy lets the player's tank come to a place, or into his view, and then takes his time. A hit wakes him at
/// once. Gone when he is awake.
struct SleeperComponent {
  float WakesAt;  // x of the tank
  bool WakesWhenSeen;
  float Late;  // seconds from then on
};
COMPONENT(Sleeper, WakesAt, WakesWhenSeen, Late)

/// A hit on one wakes all sleepers of the same camp.
struct CampComponent {
  int Value;
};
COMPONENT(Camp, Value)

/// What kind of enemy this is.
struct EnemyTypeComponent {
  EnemyTypeEnum Value;
};
COMPONENT(EnemyType, Value)
SAVED(EnemyType)

/// How an enemy tank moves about.
struct EnemyBehaviourTypeComponent {
  EnemyBehaviourTypeEnum Value;
};
COMPONENT(EnemyBehaviourType, Value)
SAVED(EnemyBehaviourType)

/// What an enemy likes to aim at.
struct EnemyAttackBehaviourTypeComponent {
  EnemyAttackBehaviourTypeEnum Value;
};
COMPONENT(EnemyAttackBehaviourType, Value)
SAVED(EnemyAttackBehaviourType)

/// When and how fast a tank chases or backs off.
struct FollowComponent {
  float ChaseThreshold, ChaseSpeed, BackThreshold, BackSpeed;
};
COMPONENT(Follow, ChaseThreshold, ChaseSpeed, BackThreshold, BackSpeed)
SAVED(Follow)

/// From where to where an enemy tank may move in a fight.
struct CombatAreaComponent {
  float Start, End;
};
COMPONENT(CombatArea, Start, End)

/// The enemy never goes left of its combat area.
FLAG(HardCombatAreaStart)

/// The enemy never goes right of its combat area.
FLAG(HardCombatAreaEnd)

/// An enemy's next goal ahead: whether there is one, where, and when to look again.
struct ForwardSearchComponent {
  bool Found;
  float ClearX, Cooldown;
};
COMPONENT(ForwardSearch, Found, ClearX, Cooldown)

/// The buddy that this enemy was sent against, and its place in the row.
struct BuddySlotComponent {
  Entity Buddy;
  float X;
};
COMPONENT(BuddySlot, Buddy, X)

/// Seconds until the buddy speaks up again.
struct BuddyCalloutComponent {
  float FarTime, IdleTime, Cooldown;
};
COMPONENT(BuddyCallout, FarTime, IdleTime, Cooldown)

/// What the player earns for this enemy.
struct KillRewardComponent {
  int Value;
};
COMPONENT(KillReward, Value)
SAVED(KillReward)

}  // namespace treadline
