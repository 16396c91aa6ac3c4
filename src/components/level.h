#pragma once

#include <memory>

#include "components/enums.h"
#include "components/participants.h"
#include "components/prelude.h"

namespace treadline {

class TutorialRoutine;

/// A level is being played.
WORLD_FLAG(InGame)

/// The garage is open.
WORLD_FLAG(InGarage)

/// The game is paused.
WORLD_FLAG(InPause)

/// The options are open.
FLAG(InOptions)

/// What kind of scene this is.
struct SceneComponent {
  SceneTypeEnum Value;
};
COMPONENT(Scene, Value)
SAVED(Scene)

/// The scene that was loaded; loading it again starts the level over.
struct SceneReferenceComponent {
  SharedText Value;
};
COMPONENT(SceneReference, Value)

/// Which level of its campaign this scene is.
struct LevelIndexComponent {
  int Value;
};
COMPONENT(LevelIndex, Value)
SAVED(LevelIndex)

/// The level that follows.
struct NextLevelIndexComponent {
  int Value;
};
COMPONENT(NextLevelIndex, Value)
SAVED(NextLevelIndex)

/// A level for trying things out.
FLAG(DevLevel)

/// Where the level starts.
struct MapStartPositionComponent {
  float Value;
};
COMPONENT(MapStartPosition, Value)

/// Where the level ends.
struct MapEndPositionComponent {
  float Value;
};
COMPONENT(MapEndPosition, Value)

/// How much damage still earns three stars, and how much two.
struct StarDamageThresholdsComponent {
  float ThreeStarMaxDamage, TwoStarMaxDamage;
};
COMPONENT(StarDamageThresholds, ThreeStarMaxDamage, TwoStarMaxDamage)

/// The campaign that something belongs to.
struct CampaignTypeComponent {
  CampaignTypeEnum Value;
};
COMPONENT(CampaignType, Value)
SAVED(CampaignType)

/// Keeps the screen dark behind it.
FLAG(RequireDarkness)

/// Queues a story, a tip or a lesson; the lowest order comes first.
struct GameplayLoopDecoratorComponent {
  ecs::Entity Entity;
  int Order;
};
COMPONENT(GameplayLoopDecorator, Entity, Order)

/// The story to tell.
struct StoryComponent {
  int Value;
};
COMPONENT(Story, Value)

/// The lesson that runs, and its step.
struct TutorialComponent {
  int Id, Step;
};
COMPONENT(Tutorial, Id, Step)

/// The player has had this lesson before.
FLAG(TutorialRepeat)

/// The step of the lesson that runs now.
struct TutorialSequenceComponent {
  std::shared_ptr<TutorialRoutine> Value;
};
COMPONENT(TutorialSequence, Value)

/// The step of the lesson is done.
FLAG(TutorialStepCompleted)

/// Tasks that this world must finish before it ends.
struct WorldDisposingComponent {
  Participants Value;
};
COMPONENT(WorldDisposing, Value)
SAVED(WorldDisposing)

/// What happened in this level, for stars, rewards and statistics.
struct GameplayStatComponent {
  int BulletFired, BulletEnemyHitCount, EnemiesKilled, KillReward;
  float PlayerMaxHP, DamageTaken;
  int RepairPickupCount;
  float RepairPickupOffered, RepairPickupHealed, AdRepairHealed;
  int RepairKitUnitsUsed;
  float RepairKitHealed, StarDamageTaken, StarReferenceMaxHP;

  /// The share of shots that hit an enemy.
  float Accuracy() const {
    return BulletFired ? static_cast<float>(BulletEnemyHitCount) / static_cast<float>(BulletFired) : 0;
  }
};
WORLD_COMPONENT(GameplayStat, BulletFired, BulletEnemyHitCount, EnemiesKilled, KillReward, PlayerMaxHP, DamageTaken,
                RepairPickupCount, RepairPickupOffered, RepairPickupHealed, AdRepairHealed, RepairKitUnitsUsed,
                RepairKitHealed, StarDamageTaken, StarReferenceMaxHP)

/// What the level pays.
struct GameplayStatRewardComponent {
  int TechCurrency, SoftCurrency, PremiumCurrency;
};
WORLD_COMPONENT(GameplayStatReward, TechCurrency, SoftCurrency, PremiumCurrency)

/// What the level pays on top.
struct AdditionalGameplayStatRewardComponent {
  int TechCurrency, SoftCurrency, PremiumCurrency;
};
WORLD_COMPONENT(AdditionalGameplayStatReward, TechCurrency, SoftCurrency, PremiumCurrency)

/// Experience earned in the level, and where it was counted from.
struct PlayerXpRewardComponent {
  int StartLevel, StartXp, Xp;
  float Multiplier;
  bool HasDifficulty;
  LevelDifficultyEnum Difficulty;
};
WORLD_COMPONENT(PlayerXpReward, StartLevel, StartXp, Xp, Multiplier, HasDifficulty, Difficulty)

/// How often smoke may still be laid.
struct SmokeSkillUsesComponent {
  int Value;
};
WORLD_COMPONENT(SmokeSkillUses, Value)

/// How often artillery may still be called.
struct RadioUsesComponent {
  int Value;
};
WORLD_COMPONENT(RadioUses, Value)

}  // namespace treadline
