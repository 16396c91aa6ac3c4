#pragma once

#include "components/level.h"

namespace treadline {

/// Queues a story. The stories and lessons of a level run one at a time, lowest `order` first. Returns the story's
/// entity, which is disabled until its turn.
template <class Story>
Entity QueueStory(World world, const Story& story, int order) {
  const Entity payload = world.CreateEntity();
  payload.Disable();
  payload.Set(story);
  SetGameplayLoopDecorator(world.CreateEntity(), {payload, order});
  return payload;
}

}  // namespace treadline
