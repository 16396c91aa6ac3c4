#pragma once

#include "components/level.h"
#include "game/common/core_entity_utility.h"

namespace treadline {

/// Lets a story wait in the level's loop until those with a lower order are done.
template <class Story>
void QueueStory(World world, const Story& story, int order) {
  const Entity payload = world.CreateEntity();
  payload.Disable();
  payload.Set(story);
  SetGameplayLoopDecorator(world.CreateEntity(), {payload, order});
}

/// Which level this is; -1 in other scenes.
struct LevelOfScene {
  explicit LevelOfScene(const ecs::EntitySet& sceneInfo) {
    const Entity scene = sceneInfo.IsEmpty() ? Entity::Dummy : sceneInfo.GetFirstEntity();
    if (HasCampaignType(scene)) Campaign = GetCampaignType(scene).Value;
    if (HasLevelIndex(scene)) Index = GetLevelIndex(scene).Value;
  }
  CampaignTypeEnum Campaign{};
  int Index = -1;
};

}  // namespace treadline
