#include <algorithm>
#include <memory>
#include <string>

#include "components/app.h"
#include "components/level.h"
#include "components/unit.h"
#include "core/enum_names.h"
#include "core/name_of.h"
#include "data/database/lesson_list.h"
#include "data/player/player_levels.h"
#include "data/player/player_world.h"
#include "ecs/system.h"
#include "engine/engine.h"
#include "game/common/level_of_scene.h"
#include "game/common/scene_request.h"
#include "messages/combat.h"
#include "messages/level.h"
#include "ui/hud/story_queue.h"
#include "ui/lessons/steps.h"

// A lesson waits in the level's loop like a story. Its steps run one after another, each until the player has done it.

namespace treadline {
namespace {

using enum TutorialEntryType;

struct StepKind {
  TutorialEntryType type;
  LessonStep (*make)(Lesson);
};
constexpr StepKind StepKinds[] = {
    {Message, MessageTutorialSequence},
    {ArmorPiercerShell, BulletTutorialSequence},
    {Garage_Message, GarageMessageTutorialSequence},
    {Garage_CurrencyGUI, GarageCurrencyGUITutorialSequence},
    {Garage_CurrencyConversion, GarageCurrencyConversionTutorialSequence},
    {Garage_UpgradeGUI, GarageUpgradeGUITutorialSequence},
    {Garage_TankSelector, GarageTankSelectorGUITutorialSequence},
    {Garage_Camouflage, GarageCamouflageTutorialSequence},
    {Garage_EndMessage, GarageEndMessageTutorialSequence},
    {Garage_PlayButton, GaragePlayButtonTutorialSequence},
    {Garage_BulletPurchaseGUI, GarageBulletGUITutorialSequence},
    {Garage_RunCost, GarageRunCostTutorialSequence},
    {Garage_StartButton, GarageStartButtonTutorialSequence},
    {SmokeShell, SmokeSkillUnlockSequence},
    {Intro, IntroTutorialSequence},
    {Move, MoveTutorialSequence},
    {Aim, AimTutorialSequence},
    {Shoot, ShootTutorialSequence},
    {NiceShot, NiceShootTutorialSequence},
    {ControlOverview, ControlOverviewTutorialSequence},
    {UnderAttack, UnderAttackSequence},
    {Repair, RepairTutorialSequence},
};

/// Those of the garage are not repeated when a level begins again.
bool HasInMissionEntry(const TutorialSequence& lesson) {
  constexpr TutorialEntryType InMission[] = {Message, Move,  Aim,      Shoot,       SelectBullet,
                                             Repair,  Intro, NiceShot, UnderAttack, ControlOverview};
  return std::ranges::find_first_of(lesson.Entries, InMission, {}, &TutorialEntry::Type) != lesson.Entries.end();
}

}  // namespace

LessonStep SkipStepSequence(Lesson lesson) {
  lesson.AdvanceStep();
  co_return;
}

class TutorialSystem final : public ecs::ExecuteSystem {
 public:
  explicit TutorialSystem(Universe& universe)
      : ExecuteSystem(universe.SimulationWorld),
        universe_(universe),
        scenes_(CoreEntityUtility::GetSceneInfoSet(world)),
        running_(world.GetEntities().With<TutorialComponent>().AsSet()),
        lessons_(Engine::Current().Get<Assets>().Settings<TutorialSetting>().Tutorials) {
    Steps()
        .EachBuffered(world.GetEntities().WhenAdded<LevelIndexComponent>(), &TutorialSystem::OnLevelInfoAdded)
        .Signal<OnPlayerDiedMessage>(&TutorialSystem::OnRunOver)
        .Signal<MapEndReachedCommand>(&TutorialSystem::OnRunOver)
        .EachBuffered(world.GetEntities().WhenAdded<TutorialComponent>().WhenChanged<TutorialComponent>(),
                      &TutorialSystem::OnTutorialAdded)
        .Each(world.GetEntities().With<TutorialSequenceComponent>(), &TutorialSystem::IterateTutorialSequence);
  }

 private:
  void OnLevelInfoAdded(Entity) {
    const LevelOfScene scene(scenes_);
    const auto lesson = std::ranges::find_if(lessons_, [&](const TutorialSequence& one) {
      return one.LevelId == scene.Index && one.Campaign == scene.Campaign;
    });
    // A level opened by a command begins with the drive.
    if (lesson == lessons_.end() || !ComesFromAnotherScene(world)) return;
    const int id = static_cast<int>(lesson - lessons_.begin());
    if (HasInMissionEntry(*lesson) ? IsKnown(id) : IsSameSceneReloaded()) return;
    QueueStory(world, TutorialComponent{id, 0}, 0);
  }

  /// Driving and shooting are taught until they are learned, or the level is won without.
  bool IsKnown(int id) const {
    const TutorialSequence& lesson = lessons_[static_cast<size_t>(id)];
    return universe_.PlayerWorld.Get<PlayerWorldCache>().IsTutorialCompleted(id) ||
           PlayerLevelUtility::IsCompleted(
               PlayerLevelUtility::FindLevel(universe_.PlayerWorld, lesson.Campaign, lesson.LevelId));
  }

  bool IsSameSceneReloaded() const {
    return HasCurrentScene(world) && GetPreviousScene(world).Value == GetCurrentScene(world).Value;
  }

  void OnTutorialAdded(Entity lesson) {
    if (!lesson.IsEnabled() || HasDestroy(lesson)) return;
    const TutorialComponent at = GetTutorial(lesson);
    const std::vector<TutorialEntry>& steps = lessons_[static_cast<size_t>(at.Id)].Entries;
    if (static_cast<size_t>(at.Step) >= steps.size()) return End(lesson);
    if (!world.HasSingleton<TutorialMessageGUI>() || !world.HasSingleton<PointerGUI>()) return SetDestroy(lesson, true);
    if (at.Step == 0 && universe_.PlayerWorld.Get<PlayerWorldCache>().IsTutorialCompleted(at.Id))
      SetTutorialRepeat(lesson, true);
    const auto& characters = Engine::Current().Get<Assets>().Settings<StoryCharacters>();
    if (const StoryCharacter* speaker = characters.Find(LevelOfScene(scenes_).Campaign))
      world.GetSingleton<TutorialMessageGUI>()->SetSpeaker(*speaker);
    SetTutorialSequence(lesson, {std::make_shared<LessonStep>(MakeStep({universe_, lesson, steps[at.Step]}))});
  }

  /// What can't be taught must not hold up the level.
  LessonStep MakeStep(const Lesson& lesson) const {
    const auto kind = std::ranges::find(StepKinds, lesson.Entry.Type, &StepKind::type);
    if (kind != std::end(StepKinds)) return kind->make(lesson);
    const std::string name(NameOf(lesson.Entry.Type));
    LogError("no lesson has a step of this kind: " + name);
    return SkipStepSequence(lesson);
  }

  void IterateTutorialSequence(Entity lesson) {
    const int step = GetTutorial(lesson).Step;
    const std::shared_ptr<TutorialRoutine> routine = GetTutorialSequence(lesson).Value;
    if (routine->Advance()) return;
    RemoveTutorialSequence(lesson);
    if (GetTutorial(lesson).Step == step) End(lesson);
  }

  /// Lessons end with the last shot, and at the flag.
  void OnRunOver() {
    for (const Entity lesson : running_.Buffered()) End(lesson);
  }

  void End(Entity lesson) {
    if (HasTutorialSequence(lesson)) RemoveTutorialSequence(lesson);
    if (world.HasSingleton<TutorialMessageGUI>()) Lesson{universe_, lesson, {}}.Clear();
    SetDestroy(lesson, true);
  }

  Universe universe_;
  ecs::EntitySet scenes_, running_;
  const std::vector<TutorialSequence>& lessons_;
};
SYSTEM(TutorialSystem)

}  // namespace treadline
