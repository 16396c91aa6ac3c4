#pragma once

#include "ui/lessons/focus_overlay.h"
#include "ui/lessons/lesson_gui.h"
#include "ui/lessons/lesson_step.h"

namespace treadline {

/// A lesson as its steps know it. Each step keeps a copy.
struct Lesson {
  Universe Worlds;
  ecs::Entity Entity;   // carries the lesson and its place in it
  TutorialEntry Entry;  // of this step

  const World& Level() const { return Worlds.SimulationWorld; }
  TutorialMessageGUI& Panel() const;
  PointerGUI& Hand() const;
  RectFadeGUI& Overlay() const;
  /// Shows the line of this step on the panel, and has it said.
  void Say(bool canClose) const { Say(Entry, canClose); }
  void Say(const TutorialEntry& line, bool canClose) const;
  /// The voice ends. The panel stays for the next line.
  void EndLine() const;
  bool IsClicked() const { return Panel().IsClicked(); }
  /// Light on the area, and the hand at the button in it, which alone can be pressed. Steps call it in every frame.
  void FocusAreaButton(const Object& area, Selectable& button) const;
  /// The player is led to something that can't be pressed. A step that asks must go on; the log tells of it.
  bool IsStuck() const;
  /// Opens the workshop.
  void EnterGarage() const;
  /// The way from the workshop into the fight.
  void FocusGaragePlayButton() const;
  /// A later step is of the same kind.
  bool ComesAgain() const;
  /// The player has learned it.
  void WriteDown() const;
  /// The next step begins a frame later. A step that ends without it ends the lesson.
  void AdvanceStep() const;
  /// Nothing is left of what a step has shown or forbidden.
  void Clear() const;
};

/// Seconds of the real clock: `for (Wait wait(0.4f); wait.GoesOn();) co_await NextFrame();`
class Wait {
 public:
  explicit Wait(float seconds) : left_(seconds) {}
  /// Asked once a frame. The frame in which the wait begins counts.
  bool GoesOn();

 private:
  float left_;
};

}  // namespace treadline
