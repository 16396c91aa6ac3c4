#include "components/aiming.h"
#include "components/combat.h"
#include "components/driving.h"
#include "components/health.h"
#include "components/motion.h"
#include "components/registration_lists.h"

namespace treadline {

void RegisterBattleComponents() {
  Register<CollidingComponent, FollowTargetComponent, RotateBasedOnPositionComponent, StaticComponent,
           NonStaticComponent, LowLifeComponent, InvincibleComponent, PendingVulnerabilityComponent, DeadComponent,
           DestroyOnDeathComponent, FlippedOverComponent, RepairingComponent, ReviveCandidateComponent,
           CaterpillarRepairingComponent, AttackComponent, AttackInputComponent, AutoAttackComponent,
           ChargingAttackComponent, PlayerMaxHPScaledDamageComponent, BulletComponent, DontConsumeBulletComponent,
           InfiniteAmmoComponent, ProtectAgainstBombsComponent, AutoAimComponent, EnablePlayerAimInputComponent,
           UpdateTargetPositionComponent, DisablePlayerMovementInputComponent, DisablePlayerAttackInputComponent,
           RestrictMoveComponent, DrivingComponent, MovingComponent, StationaryComponent, WheelsOnGroundComponent,
           FacingRightComponent>();
  Register<TransformComponent, PositionComponent, PreviousPositionComponent, RotationComponent, SpawnPositionComponent,
           VelocityComponent, InitialVelocityComponent, ConstantVelocityComponent, Rigidbody2DComponent,
           BoundsComponent, MoveOnLineComponent, RockComponent, LifetimeComponent, HPComponent, MaxHPComponent,
           LowLifeThresholdComponent, HealComponent, DamageReductionComponent, DamageResolverComponent,
           RepairPointComponent, ReviveInvincibleComponent, CaterpillarDamageComponent,
           CaterpillarRepairDurationComponent, AttackObjectComponent, AttackEffectComponent, AttackObjectRefComponent,
           AttackEffectRefComponent, DeathObjectComponent, DeathEffectComponent, DeathObjectRefComponent,
           DeathEffectRefComponent, DamageComponent, DamageMultiplierComponent, TargetMaxHPDamageFractionComponent,
           HitZoneComponent, ShotTeamComponent, TargetsHitComponent, ReloadingComponent, ReloadTimeComponent,
           AmmoComponent, MaxAmmoComponent, ShootForceComponent, ShootBackForceComponent, RangeComponent,
           MaxRangeComponent, ExplosionAccelerationSpeedComponent, TankTowerExplosionSettingsComponent,
           AimDirectionComponent, AimSpeedComponent, AimPrecisionComponent, AttackAimInputComponent,
           CannonRotationLimitComponent, CannonUpdaterComponent, TankTowerTransformComponent, TargetEntityComponent,
           TargetPositionComponent, SmoothedTargetVelocityXComponent, TrajectoryPathComponent, MoveInputComponent,
           ConstantMoveInputComponent, SpeedComponent, MaxSpeedComponent, MaxSpeedModifierComponent,
           RestrictSpeedFromDistanceComponent, WheelsComponent, WheelUpdaterComponent, CaterpillarUpdaterComponent,
           CaterpillarMaterialIndexComponent, HullFrontComponent>();
  Register<ReviveUsedComponent>();
  Register<ReviveOfferComponent>();
}

}  // namespace treadline
