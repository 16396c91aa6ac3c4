#pragma once

#include "ui/lessons/lesson.h"

namespace treadline {

// What the player does in a step. One that ends without `AdvanceStep` ends the lesson.

LessonStep SkipStepSequence(Lesson lesson);
LessonStep MessageTutorialSequence(Lesson lesson);

LessonStep GarageMessageTutorialSequence(Lesson lesson);
LessonStep GarageCurrencyGUITutorialSequence(Lesson lesson);
LessonStep GarageCurrencyConversionTutorialSequence(Lesson lesson);
LessonStep GarageUpgradeGUITutorialSequence(Lesson lesson);
LessonStep GarageTankSelectorGUITutorialSequence(Lesson lesson);
LessonStep GarageCamouflageTutorialSequence(Lesson lesson);
LessonStep GarageEndMessageTutorialSequence(Lesson lesson);
LessonStep GaragePlayButtonTutorialSequence(Lesson lesson);
LessonStep GarageBulletGUITutorialSequence(Lesson lesson);
LessonStep GarageRunCostTutorialSequence(Lesson lesson);
LessonStep GarageStartButtonTutorialSequence(Lesson lesson);
LessonStep SmokeSkillUnlockSequence(Lesson lesson);

}  // namespace treadline
