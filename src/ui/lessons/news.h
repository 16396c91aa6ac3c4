#pragma once

#include <deque>

#include "authoring/entity_initializer.h"
#include "ui/lessons/lesson_step.h"

namespace treadline {

/// What the player is told once, while the game stands still. News wait for each other, and for the end of a lesson.
class Announcements final : public Component, public IUniverseInitializationCompletedListener {
 public:
  void OnUniverseInitializationCompleted(Universe& universe) override;
  void OnFrame() override;
  void Tell(LessonStep news);

 private:
  ecs::EntitySet lessons_;
  std::deque<LessonStep> waiting_;
  ecs::Subscription launcherMet_;
};

}  // namespace treadline
