#pragma once

#include "components/level.h"

namespace treadline {

/// Lets a story wait in the level's loop until those with a lower order are done. Answers with what carries it.
template <class Story>
Entity QueueStory(World world, const Story& story, int order) {
  const Entity payload = world.CreateEntity();
  payload.Disable();
  payload.Set(story);
  SetGameplayLoopDecorator(world.CreateEntity(), {payload, order});
  return payload;
}

}  // namespace treadline
