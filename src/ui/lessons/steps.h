#pragma once

#include "ui/lessons/lesson.h"

namespace treadline {

// What the player does in a step. One that ends without `AdvanceStep` ends the lesson. "Again" is for a player that has
// learned it: nothing is barred then, and a press of anything ends what is said.

LessonStep SkipStepSequence(Lesson lesson);

/// Popups open in the middle of the screen: there the panel moves up, and leaves room for their X.
constexpr Vec3 AbovePopups{-170, -26, 0};

// On the road: to drive, to aim and to fire.
LessonStep MessageTutorialSequence(Lesson lesson);
LessonStep IntroTutorialSequence(Lesson lesson);
LessonStep IntroAgain(Lesson lesson);
LessonStep MoveTutorialSequence(Lesson lesson);
LessonStep MoveAgain(Lesson lesson);
LessonStep ControlOverviewTutorialSequence(Lesson lesson);
LessonStep AimTutorialSequence(Lesson lesson);
LessonStep ShootTutorialSequence(Lesson lesson);
LessonStep NiceShootTutorialSequence(Lesson lesson);

// On the road: to repair.
LessonStep UnderAttackSequence(Lesson lesson);
LessonStep RepairTutorialSequence(Lesson lesson);

// In the workshop: what is there, and new shells.
LessonStep GarageMessageTutorialSequence(Lesson lesson);
LessonStep GarageMessageAgain(Lesson lesson);
LessonStep GarageCurrencyGUITutorialSequence(Lesson lesson);
LessonStep GarageCurrencyGUIAgain(Lesson lesson);
LessonStep GarageCurrencyConversionTutorialSequence(Lesson lesson);
LessonStep GarageUpgradeGUITutorialSequence(Lesson lesson);
LessonStep GarageTankSelectorGUITutorialSequence(Lesson lesson);
LessonStep GarageTankSelectorGUIAgain(Lesson lesson);
LessonStep GarageCamouflageTutorialSequence(Lesson lesson);
LessonStep GarageCamouflageAgain(Lesson lesson);
LessonStep GarageEndMessageTutorialSequence(Lesson lesson);
LessonStep GaragePlayButtonTutorialSequence(Lesson lesson);
LessonStep GarageBulletGUITutorialSequence(Lesson lesson);
LessonStep GarageRunCostTutorialSequence(Lesson lesson);
LessonStep GarageStartButtonTutorialSequence(Lesson lesson);
LessonStep BulletTutorialSequence(Lesson lesson);
LessonStep SmokeSkillUnlockSequence(Lesson lesson);

}  // namespace treadline
