#pragma once

#include "authoring/entity_initializer.h"
#include "presentation/herp_element.h"

namespace treadline {

/// The workshop between two runs. While its world is in the garage it is there, and so is every panel below it.
class GarageGUI final : public UniverseAuthoringBehaviour, public IEntityInitializationCompletedListener {
 public:
  void Created() override;
  void OnCreate(Universe& worlds) override;
  void OnEntityInitializationCompleted(World world) override;
  void OnFrame() override;

 private:
  void OnShow();
  void OnHide();
  std::vector<IGUI*> childGUIs_;  // below this object, so they live as long
  std::vector<HerpElement*> herps_;
  ecs::Subscription entered_, left_;
  bool isLeaving_ = false;
};

}  // namespace treadline
