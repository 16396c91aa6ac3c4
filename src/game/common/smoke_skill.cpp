#include "game/common/smoke_skill.h"

#include <algorithm>

#include "data/database/lesson_list.h"
#include "data/player/player_levels.h"
#include "data/player/player_world.h"
#include "engine/assets.h"
#include "engine/engine.h"

namespace treadline {

namespace {

const std::vector<TutorialSequence>& Lessons() {
  return Engine::Current().Get<Assets>().Settings<TutorialSetting>().Tutorials;
}

}  // namespace

/// Index of the lesson that teaches smoke; -1 for none.
int SmokeSkillUtility::GetUnlockTutorialId() {
  const auto teaches = [](const TutorialSequence& lesson) {
    return std::ranges::find(lesson.Entries, TutorialEntryType::SmokeShell, &TutorialEntry::Type) !=
           lesson.Entries.end();
  };
  const auto found = std::ranges::find_if(Lessons(), teaches);
  return found == Lessons().end() ? -1 : static_cast<int>(found - Lessons().begin());
}

bool SmokeSkillUtility::IsUnlocked(const World& playerWorld) {
  const int id = GetUnlockTutorialId();
  if (id < 0) return false;
  if (playerWorld.Get<PlayerWorldCache>().IsTutorialCompleted(id)) return true;
  const TutorialSequence& lesson = Lessons()[static_cast<size_t>(id)];
  return PlayerLevelUtility::IsCompleted(PlayerLevelUtility::FindLevel(playerWorld, lesson.Campaign, lesson.LevelId));
}

}  // namespace treadline
