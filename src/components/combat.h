#pragma once

#include <memory>
#include <vector>

#include "components/enums.h"
#include "components/file_reference.h"
#include "components/prelude.h"

namespace treadline {

/// Fires one shot in this frame.
FLAG(Attack)

/// The fire button is active in this frame.
FLAG(AttackInput)

/// The unit fires by itself whenever it may.
FLAG(AutoAttack)

/// The fire button is held down; the path of the shot is shown meanwhile.
FLAG(ChargingAttack)

/// What the unit fires: a record of the database.
struct AttackObjectComponent {
  int64_t Value;
};
COMPONENT(AttackObject, Value)
SAVED(AttackObject)

/// The flash at the muzzle: a record of the database.
struct AttackEffectComponent {
  int64_t Value;
};
COMPONENT(AttackEffect, Value)
SAVED(AttackEffect)

/// The authored file of the projectile.
struct AttackObjectRefComponent {
  FileReference Reference;
};
COMPONENT(AttackObjectRef, Reference)
SAVED(AttackObjectRef)

/// The authored file of the muzzle flash.
struct AttackEffectRefComponent {
  FileReference Reference;
};
COMPONENT(AttackEffectRef, Reference)
SAVED(AttackEffectRef)

/// What is left behind, a wreck or an explosion: a record of the database.
struct DeathObjectComponent {
  int64_t Value;
};
COMPONENT(DeathObject, Value)
SAVED(DeathObject)

/// The effect of a death: a record of the database.
struct DeathEffectComponent {
  int64_t Value;
};
COMPONENT(DeathEffect, Value)
SAVED(DeathEffect)

/// The authored file of what is left behind.
struct DeathObjectRefComponent {
  FileReference Reference;
};
COMPONENT(DeathObjectRef, Reference)
SAVED(DeathObjectRef)

/// The authored file of the effect of a death.
struct DeathEffectRefComponent {
  FileReference Reference;
};
COMPONENT(DeathEffectRef, Reference)
SAVED(DeathEffectRef)

/// Hit points that a shell, a bomb, a mine or an explosion takes.
struct DamageComponent {
  float Damage;
};
COMPONENT(Damage, Damage)
SAVED(Damage)

/// Raises or lowers the damage of the projectile that carries it.
struct DamageMultiplierComponent {
  float Value;
};
COMPONENT(DamageMultiplier, Value)
SAVED(DamageMultiplier)

/// The damage grows with the full hit points of the player's tank.
FLAG(PlayerMaxHPScaledDamage)

/// The explosion takes this share of the target's full hit points.
struct TargetMaxHPDamageFractionComponent {
  float Value;
};
COMPONENT(TargetMaxHPDamageFraction, Value)

/// The part of the unit that was hit.
struct HitZoneComponent {
  HitZoneEnum Value;
};
COMPONENT(HitZone, Value)

/// The side that fired.
struct ShotTeamComponent {
  TeamEnum Value;
};
COMPONENT(ShotTeam, Value)

/// Units that were hit already: the same thing hits none twice.
struct TargetsHitComponent {
  std::shared_ptr<std::vector<Entity>> Value;
};
COMPONENT(TargetsHit, Value)

/// Seconds until the next shot; only there while reloading.
struct ReloadingComponent {
  float Value;
};
COMPONENT(Reloading, Value)

/// Seconds between two shots.
struct ReloadTimeComponent {
  float Value;
};
COMPONENT(ReloadTime, Value)
SAVED(ReloadTime)

/// Shots left in the magazine.
struct AmmoComponent {
  int Value;
};
COMPONENT(Ammo, Value)

/// Shots of a full magazine.
struct MaxAmmoComponent {
  int Value;
};
COMPONENT(MaxAmmo, Value)
SAVED(MaxAmmo)

/// Push that sends the projectile off.
struct ShootForceComponent {
  float Value;
};
COMPONENT(ShootForce, Value)
SAVED(ShootForce)

/// Push that the shot gives back to the shooter.
struct ShootBackForceComponent {
  float Value;
};
COMPONENT(ShootBackForce, Value)
SAVED(ShootBackForce)

/// A projectile.
FLAG(Bullet)
SAVED(Bullet)

/// Shots are free for now.
FLAG(DontConsumeBullet)

/// Shots cost no ammunition, as in the shooting lesson.
FLAG(InfiniteAmmo)
SAVED(InfiniteAmmo)

/// How far a growing explosion reaches now.
struct RangeComponent {
  float Value;
};
COMPONENT(Range, Value)

/// How far an explosion reaches in the end.
struct MaxRangeComponent {
  float Value;
};
COMPONENT(MaxRange, Value)
SAVED(MaxRange)

/// How fast an explosion grows.
struct ExplosionAccelerationSpeedComponent {
  float Value;
};
COMPONENT(ExplosionAccelerationSpeed, Value)
SAVED(ExplosionAccelerationSpeed)

/// How often a destroyed tank throws off its turret, and how hard.
struct TankTowerExplosionSettingsComponent {
  float Percentage;
  Vec2 ForceRandomX, ForceRandomY, TorqueRandom;
};
COMPONENT(TankTowerExplosionSettings, Percentage, ForceRandomX, ForceRandomY, TorqueRandom)
SAVED(TankTowerExplosionSettings)

/// A camouflage that hides its tank from bombers.
FLAG(ProtectAgainstBombs)
SAVED(ProtectAgainstBombs)

}  // namespace treadline
