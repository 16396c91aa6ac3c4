#include "components/registration.h"

#include "components/aiming.h"
#include "components/combat.h"
#include "components/driving.h"
#include "components/health.h"
#include "components/motion.h"
#include "components/registration_lists.h"
#include "components/unused.h"

namespace treadline {

/// Registers the types that a battle uses in every frame. New ones can be added to any group.
static void RegisterBattleComponents() {
  // Flags: collisions and health.
  Register<CollidingComponent, FollowTargetComponent, RotateBasedOnPositionComponent, StaticComponent,
           NonStaticComponent, LowLifeComponent, InvincibleComponent, PendingVulnerabilityComponent, DeadComponent,
           DestroyOnDeathComponent, FlippedOverComponent, RepairingComponent, ReviveCandidateComponent,
           CaterpillarRepairingComponent>();
  // Flags: attacks and shells.
  Register<AttackComponent, AttackInputComponent, AutoAttackComponent, ChargingAttackComponent,
           PlayerMaxHPScaledDamageComponent, BulletComponent, DontConsumeBulletComponent, InfiniteAmmoComponent,
           ProtectAgainstBombsComponent>();
  // Flags: input and driving.
  Register<AutoAimComponent, EnablePlayerAimInputComponent, UpdateTargetPositionComponent,
           DisablePlayerMovementInputComponent, DisablePlayerAttackInputComponent, RestrictMoveComponent,
           DrivingComponent, MovingComponent, StationaryComponent, WheelsOnGroundComponent, FacingRightComponent>();
  // Position and motion.
  Register<TransformComponent, PositionComponent, PreviousPositionComponent, RotationComponent, SpawnPositionComponent,
           VelocityComponent, InitialVelocityComponent, ConstantVelocityComponent, Rigidbody2DComponent,
           BoundsComponent, MoveOnLineComponent, RockComponent>();
  // Lifetime, health and repairs.
  Register<LifetimeComponent, HPComponent, MaxHPComponent, LowLifeThresholdComponent, HealComponent,
           DamageReductionComponent, DamageResolverComponent, RepairPointComponent, ReviveInvincibleComponent,
           CaterpillarDamageComponent, CaterpillarRepairDurationComponent>();
  // What attacks and deaths create: shells, explosions, wrecks.
  Register<AttackObjectComponent, AttackEffectComponent, AttackObjectRefComponent, AttackEffectRefComponent,
           DeathObjectComponent, DeathEffectComponent, DeathObjectRefComponent, DeathEffectRefComponent>();
  // Damage, guns and explosions.
  Register<DamageComponent, DamageMultiplierComponent, TargetMaxHPDamageFractionComponent, HitZoneComponent,
           ShotTeamComponent, TargetsHitComponent, ReloadingComponent, ReloadTimeComponent, AmmoComponent,
           MaxAmmoComponent, ShootForceComponent, ShootBackForceComponent, RangeComponent, MaxRangeComponent,
           ExplosionAccelerationSpeedComponent, TankTowerExplosionSettingsComponent>();
  // Aiming.
  Register<AimDirectionComponent, AimSpeedComponent, AimPrecisionComponent, AttackAimInputComponent,
           CannonRotationLimitComponent, CannonUpdaterComponent, TankTowerTransformComponent, TargetEntityComponent,
           TargetPositionComponent, SmoothedTargetVelocityXComponent, TrajectoryPathComponent>();
  // Driving, wheels and tracks.
  Register<MoveInputComponent, ConstantMoveInputComponent, SpeedComponent, MaxSpeedComponent, MaxSpeedModifierComponent,
           RestrictSpeedFromDistanceComponent, WheelsComponent, WheelUpdaterComponent, CaterpillarUpdaterComponent,
           CaterpillarMaterialIndexComponent, HullFrontComponent>();
  // Revives.
  Register<ReviveUsedComponent, ReviveOfferComponent>();
}

/// Queries test the first few dozen types fastest, so those of a battle come first.
void RegisterComponents() {
  RegisterBattleComponents();
  RegisterSceneComponents();
  RegisterPlayerComponents();
  RegisterTradeComponents();
}

}  // namespace treadline
