#pragma once

#include "ui/lessons/lesson.h"

namespace treadline {

// What the player does in a step. One that ends without `AdvanceStep` ends the lesson.

LessonStep SkipStepSequence(Lesson lesson);
LessonStep MessageTutorialSequence(Lesson lesson);

}  // namespace treadline
