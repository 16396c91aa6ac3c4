#pragma once

#include <vector>

#include "authoring/entity_initializer.h"
#include "components/widgets.h"
#include "ecs/world.h"
#include "presentation/herp_element.h"

namespace treadline {

/// Everything that lies over a level while it is played. Shown during a run, gone with the player's tank or at the
/// finish.
class IngameGUI final : public UniverseAuthoringBehaviour, public IIngameGUI {
 public:
  static void Build(Object& canvas);
  void Created() override;
  void OnCreate(Universe& worlds) override;
  void OnShow();
  void OnHide();
  /// Without touching the root: lessons and the finish take the widgets away for a while.
  void ShowChildren();
  void HideChildren() override;
  /// Only the way into the pause is left.
  void HideControls();

 private:
  std::vector<IGUI*> childGUIs_;  // below this object, so they live as long
  std::vector<ecs::Subscription> listening_;
};

}  // namespace treadline
