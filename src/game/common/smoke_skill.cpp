#include "game/common/smoke_skill.h"

#include <algorithm>

#include "data/database/lesson_list.h"
#include "data/player/player_levels.h"
#include "data/player/player_world.h"
#include "engine/assets.h"
#include "engine/engine.h"

namespace treadline {

static const std::vector<TutorialSequence>& Lessons() {
  return Engine::Current().Get<Assets>().Settings<TutorialSetting>().Tutorials;
}

/// Returns the id of the lesson that teaches smoke, which is its index in `Lessons()`. Returns -1 if there is none.
int SmokeSkillUtility::GetUnlockTutorialId() {
  const auto isAboutSmoke = [](const TutorialEntry& step) { return step.Type == TutorialEntryType::SmokeShell; };
  const auto teachesSmoke = [&](const TutorialSequence& lesson) {
    return std::ranges::any_of(lesson.Entries, isAboutSmoke);
  };
  const auto lesson = std::ranges::find_if(Lessons(), teachesSmoke);
  return lesson == Lessons().end() ? -1 : static_cast<int>(lesson - Lessons().begin());
}

bool SmokeSkillUtility::IsUnlocked(const World& playerWorld) {
  const int id = GetUnlockTutorialId();
  if (id < 0) return false;
  if (playerWorld.Get<PlayerWorldCache>().IsTutorialCompleted(id)) return true;
  const TutorialSequence& lesson = Lessons()[static_cast<size_t>(id)];
  return PlayerLevelUtility::IsCompleted(PlayerLevelUtility::FindLevel(playerWorld, lesson.Campaign, lesson.LevelId));
}

}  // namespace treadline
