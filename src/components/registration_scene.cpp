#include "components/audio.h"
#include "components/bridges.h"
#include "components/camera.h"
#include "components/effects.h"
#include "components/enemies.h"
#include "components/level.h"
#include "components/registration_lists.h"
#include "components/stories.h"
#include "components/unit.h"
#include "components/unused.h"
#include "components/visibility.h"

namespace treadline {

/// Registers types of levels and units that a battle doesn't use in every frame. New ones can be added to any group.
void RegisterSceneComponents() {
  // Flags: kinds of units.
  Register<PlayerComponent, EnemyComponent, BuddyComponent, HumanComponent, SoldierComponent, CannonComponent,
           BarrelComponent, ObstacleComponent, WoodenBridgeComponent, CarriesEnemyComponent, WreckComponent>();
  // Flags: existence and visibility.
  Register<DestroyComponent, VisibleComponent, FiringVisibleComponent, TargetVisibleComponent, FogBlockedComponent,
           InFogComponent, IgnoreVisibilityComponent, SkipVisibilityCheckComponent, ActiveComponent, UnseenComponent>();
  // Flags: fights, sounds and lessons.
  Register<HardCombatAreaStartComponent, HardCombatAreaEndComponent, AudioComponent, SoundComponent, MusicComponent,
           DialogueComponent, AudioGroupComponent, AudioLoopComponent, InOptionsComponent, DevLevelComponent,
           RequireDarknessComponent, TutorialRepeatComponent, TutorialStepCompletedComponent>();
  // Units and what they belong to.
  Register<TagComponent, NationalityComponent, OwnerComponent, ParentEntityComponent, PoolNameComponent,
           PickupAmountComponent>();
  // Fog and visibility.
  Register<FogComponent, VisibilityCheckPositionComponent, VisibilityOffsetPositionComponent,
           ScreenBoundsRenderersComponent>();
  // Behavior of enemies and buddies.
  Register<ActivationDelayComponent, ActivationTriggerPositionComponent, SleeperComponent, SleeperGroupComponent,
           EnemyTypeComponent, EnemyBehaviourTypeComponent, EnemyAttackBehaviourTypeComponent, FollowComponent,
           CombatAreaComponent, ForwardSearchComponent, BuddySlotComponent, BuddyCalloutComponent,
           KillRewardComponent>();
  // Appearance.
  Register<AnimatorComponent, EngineSmokeComponent, TerrainParticleComponent, SnowMaterialComponent,
           SnowPercentageComponent, RuntimeMaterialsComponent, MaterialMapComponent, GraphicsQualityComponent>();
  // Camera.
  Register<CameraComponent, CameraObjectComponent, CameraTypeComponent, CameraDistanceComponent, CameraFrustumComponent,
           CameraRightEdgeComponent, TraumaComponent>();
  // Sounds: file, volume and pitch.
  Register<AudioLocationComponent, AudioSettingComponent, AudioDistanceComponent, AudioVolumeComponent,
           BaseAudioVolumeComponent, AudioMasterVolumeComponent, AudioOverallVolumeComponent, AudioPitchComponent,
           AudioRandomPitchComponent, AudioSourceIndexComponent, AudioSourceRefComponent, FadeAudioComponent,
           ParentTransformComponent, TankIdleSoundComponent, TankMoveSoundComponent>();
  // Scenes and levels.
  Register<SceneComponent, SceneReferenceComponent, LevelIndexComponent, NextLevelIndexComponent,
           MapStartPositionComponent, MapEndPositionComponent, StarDamageThresholdsComponent, CampaignTypeComponent>();
  // Stories and tutorials of a level; unloading of its world.
  Register<GameplayLoopDecoratorComponent, StoryComponent, TutorialComponent, TutorialSequenceComponent,
           WorldDisposingComponent, EngineSoundsComponent>();
  // The current part of a level.
  Register<InGameComponent, InGarageComponent, InOpeningComponent, InPauseComponent, GarageVisitComponent>();
  // The result of a level, and the uses of skills.
  Register<GameplayStatComponent, GameplayStatRewardComponent, AdditionalGameplayStatRewardComponent,
           PlayerXpRewardComponent, SmokeSkillUsesComponent, RadioUsesComponent>();
}

}  // namespace treadline
