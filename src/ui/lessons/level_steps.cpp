#include "ui/lessons/steps.h"

// What is taught on the road: to drive, to aim and to fire.

namespace treadline {

LessonStep MessageTutorialSequence(Lesson lesson) {
  lesson.Say(true);
  for (Wait wait(0.4f); wait.GoesOn();) co_await NextFrame();
  while (!lesson.IsClicked()) co_await NextFrame();
  lesson.EndLine();
  lesson.AdvanceStep();
}

}  // namespace treadline
