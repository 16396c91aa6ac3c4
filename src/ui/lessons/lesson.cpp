#include "ui/lessons/lesson.h"

#include "components/level.h"
#include "engine/engine.h"
#include "ui/lessons/restrictions.h"

namespace treadline {

TutorialMessageGUI& Lesson::Panel() const { return *Worlds.SimulationWorld.GetSingleton<TutorialMessageGUI>(); }
PointerGUI& Lesson::Hand() const { return *Worlds.SimulationWorld.GetSingleton<PointerGUI>(); }

void Lesson::Say(const TutorialEntry& line, bool canClose) const {
  Panel().Draw(line);
  Panel().Show();
  Panel().SetCloseButtonState(canClose);
  Entity.Set(line);
}

void Lesson::EndLine() const { Entity.Remove<TutorialEntry>(); }

void Lesson::AdvanceStep() const {
  const TutorialComponent at = GetTutorial(Entity);
  SetTutorial(Entity, {at.Id, at.Step + 1});
}

void Lesson::Clear() const {
  EndLine();
  Panel().Hide();
  Hand().Hide();
  LiftRestrictions(Worlds.SimulationWorld);
}

bool Wait::GoesOn() {
  if (left_ <= 0) return false;
  left_ -= Engine::Current().Now().unscaledDelta;
  return true;
}

}  // namespace treadline
