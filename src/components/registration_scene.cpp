#include "components/audio.h"
#include "components/bridges.h"
#include "components/camera.h"
#include "components/effects.h"
#include "components/enemies.h"
#include "components/level.h"
#include "components/registration_lists.h"
#include "components/stories.h"
#include "components/unit.h"
#include "components/visibility.h"

namespace treadline {

void RegisterSceneComponents() {
  Register<PlayerComponent, EnemyComponent, BuddyComponent, HumanComponent, SoldierComponent, CannonComponent,
           BarrelComponent, ObstacleComponent, WoodenBridgeComponent, CarriesEnemyComponent, WreckComponent,
           DestroyComponent, VisibleComponent, FiringVisibleComponent, TargetVisibleComponent, FogBlockedComponent,
           InFogComponent, IgnoreVisibilityComponent, SkipVisibilityCheckComponent, ActiveComponent, UnseenComponent,
           HardCombatAreaStartComponent, HardCombatAreaEndComponent, AudioComponent, SoundComponent, MusicComponent,
           DialogueComponent, AudioGroupComponent, AudioLoopComponent, InOptionsComponent, DevLevelComponent,
           RequireDarknessComponent, TutorialRepeatComponent, TutorialStepCompletedComponent>();
  Register<
      TagComponent, NationalityComponent, OwnerComponent, ParentEntityComponent, PoolNameComponent,
      PickupAmountComponent, FogComponent, VisibilityCheckPositionComponent, VisibilityOffsetPositionComponent,
      ScreenBoundsRenderersComponent, ActivationDelayComponent, ActivationTriggerPositionComponent, SleeperComponent,
      SleeperGroupComponent, EnemyTypeComponent, EnemyBehaviourTypeComponent, EnemyAttackBehaviourTypeComponent,
      FollowComponent, CombatAreaComponent, ForwardSearchComponent, BuddySlotComponent, BuddyCalloutComponent,
      KillRewardComponent, AnimatorComponent, EngineSmokeComponent, TerrainParticleComponent, SnowMaterialComponent,
      SnowPercentageComponent, RuntimeMaterialsComponent, MaterialMapComponent, GraphicsQualityComponent,
      CameraComponent, CameraObjectComponent, CameraTypeComponent, CameraDistanceComponent, CameraFrustumComponent,
      CameraRightEdgeComponent, TraumaComponent, AudioLocationComponent, AudioSettingComponent, AudioDistanceComponent,
      AudioVolumeComponent, BaseAudioVolumeComponent, AudioMasterVolumeComponent, AudioOverallVolumeComponent,
      AudioPitchComponent, AudioRandomPitchComponent, AudioSourceIndexComponent, AudioSourceRefComponent,
      FadeAudioComponent, ParentTransformComponent, TankIdleSoundComponent, TankMoveSoundComponent, SceneComponent,
      SceneReferenceComponent, LevelIndexComponent, NextLevelIndexComponent, MapStartPositionComponent,
      MapEndPositionComponent, StarDamageThresholdsComponent, CampaignTypeComponent, GameplayLoopDecoratorComponent,
      StoryComponent, TutorialComponent, TutorialSequenceComponent, WorldDisposingComponent, EngineSoundsComponent>();
  Register<InGameComponent, InGarageComponent, InOpeningComponent, InPauseComponent, GarageVisitComponent>();
  Register<GameplayStatComponent, GameplayStatRewardComponent, AdditionalGameplayStatRewardComponent,
           PlayerXpRewardComponent, SmokeSkillUsesComponent, RadioUsesComponent>();
}

}  // namespace treadline
