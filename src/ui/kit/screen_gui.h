#pragma once

#include <vector>

#include "authoring/entity_initializer.h"
#include "presentation/herp_element.h"

namespace treadline {

/// Keys and sticks begin here.
void SelectForKeys(const Ref<Selectable>& first);

/// How long what comes up is only seen, in seconds. Until then it takes presses and does nothing with them: they were
/// meant for what was there before.
struct FirstSight {
  static constexpr float Expected = 0.4f, Unexpected = 1, NextPage = 0.5f;
};
void LetBeSeen(float seconds);

/// The root of a screen: its parts come and go with it.
class ScreenGUI : public UniverseAuthoringBehaviour {
 public:
  /// Where keys and sticks begin, and where if that is not there.
  Ref<Selectable> First, Otherwise;
  void Created() override { childGUIs_ = Owner().FindAllBelow<IGUI>(); }
  virtual void OnShow();
  virtual void OnHide();

 private:
  std::vector<IGUI*> childGUIs_;  // below this object, so they live as long
};

}  // namespace treadline
