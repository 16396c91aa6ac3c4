#include <algorithm>
#include <memory>
#include <string>

#include "components/app.h"
#include "components/level.h"
#include "components/unit.h"
#include "core/enum_names.h"
#include "data/database/lessons.h"
#include "ecs/system.h"
#include "engine/engine.h"
#include "ui/hud/story_queue.h"
#include "ui/lessons/lesson_gui.h"
#include "ui/lessons/lesson_step.h"

// A lesson waits in the level's loop like a story. Its steps run one after another, each until the player has done it.

namespace treadline {
namespace {

void AdvanceStep(Entity lesson) {
  const TutorialComponent at = GetTutorial(lesson);
  SetTutorial(lesson, {at.Id, at.Step + 1});
}

/// Shows the line on the panel, and has it said.
void Say(Entity lesson, const TutorialEntry& entry, TutorialMessageGUI& panel, bool canClose) {
  panel.Draw(entry);
  panel.Show();
  panel.SetCloseButtonState(canClose);
  lesson.Set(entry);
}

/// Each loop is one frame; the frame in which the wait begins counts.
bool IsWaiting(float& waited, float seconds) {
  if (waited >= seconds) return false;
  waited += Engine::Current().Now().unscaledDelta;
  return true;
}

LessonStep MessageTutorialSequence(Entity lesson, TutorialEntry entry, Ref<TutorialMessageGUI> panel) {
  constexpr float ReadingSeconds = 0.4f;
  Say(lesson, entry, *panel, true);
  for (float waited = 0; IsWaiting(waited, ReadingSeconds);) co_await NextFrame();
  while (panel && !panel->IsClicked()) co_await NextFrame();
  lesson.Remove<TutorialEntry>();
  AdvanceStep(lesson);
}

LessonStep SkipStepSequence(Entity lesson) {
  AdvanceStep(lesson);
  co_return;
}

}  // namespace

class TutorialSystem final : public ecs::ExecuteSystem {
 public:
  explicit TutorialSystem(Universe& universe)
      : ExecuteSystem(universe.SimulationWorld),
        scenes_(CoreEntityUtility::GetSceneInfoSet(world)),
        lessons_(Engine::Current().Get<Assets>().Settings<TutorialSetting>().Tutorials) {
    Steps()
        .EachBuffered(world.GetEntities().WhenAdded<LevelIndexComponent>(), &TutorialSystem::OnLevelInfoAdded)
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
    if (lesson == lessons_.end() || !HasPreviousScene(world) || GetPreviousScene(world).Value.View().empty()) return;
    if (IsSameSceneReloaded() && !HasInMissionEntry(*lesson)) return;
    QueueStory(world, TutorialComponent{static_cast<int>(lesson - lessons_.begin()), 0}, 0);
  }

  bool IsSameSceneReloaded() const {
    return HasPreviousScene(world) && HasCurrentScene(world) &&
           GetPreviousScene(world).Value == GetCurrentScene(world).Value;
  }

  /// Those of the garage are not repeated when a level begins again.
  static bool HasInMissionEntry(const TutorialSequence& lesson) {
    using enum TutorialEntryType;
    return std::ranges::any_of(lesson.Entries, [](const TutorialEntry& entry) {
      return entry.Type <= NiceShot || entry.Type == UnderAttack || entry.Type == ControlOverview;
    });
  }

  void OnTutorialAdded(Entity lesson) {
    if (!lesson.IsEnabled()) return;
    const TutorialComponent at = GetTutorial(lesson);
    const std::vector<TutorialEntry>& steps = lessons_[static_cast<size_t>(at.Id)].Entries;
    const Ref<TutorialMessageGUI> panel =
        world.HasSingleton<TutorialMessageGUI>() ? world.GetSingleton<TutorialMessageGUI>() : nullptr;
    if (!panel || static_cast<size_t>(at.Step) >= steps.size()) {
      if (panel) panel->Hide();
      return SetDestroy(lesson, true);
    }
    const auto& characters = Engine::Current().Get<Assets>().Settings<StoryCharacters>();
    if (const StoryCharacter* speaker = characters.Find(LevelOfScene(scenes_).Campaign)) panel->SetSpeaker(*speaker);
    SetTutorialSequence(lesson, {std::make_shared<LessonStep>(MakeStep(lesson, steps[at.Step], panel))});
  }

  /// What can't be taught must not hold up the level.
  LessonStep MakeStep(Entity lesson, const TutorialEntry& entry, const Ref<TutorialMessageGUI>& panel) const {
    if (entry.Type == TutorialEntryType::Message) return MessageTutorialSequence(lesson, entry, panel);
    const std::string name(NamesOf(entry.Type).NameOf(static_cast<int32_t>(entry.Type)));
    LogError("no lesson has a step of this kind: " + name);
    return SkipStepSequence(lesson);
  }

  void IterateTutorialSequence(Entity lesson) {
    const std::shared_ptr<TutorialRoutine> step = GetTutorialSequence(lesson).Value;
    if (!step->Advance() && lesson.IsAlive()) RemoveTutorialSequence(lesson);
  }

  ecs::EntitySet scenes_;
  const std::vector<TutorialSequence>& lessons_;
};
SYSTEM(TutorialSystem)

}  // namespace treadline
