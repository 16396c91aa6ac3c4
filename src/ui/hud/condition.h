#pragma once

#include "authoring/entity_initializer.h"
#include "engine/ui.h"
#include "presentation/herp_element.h"
#include "ui/hud/count_label.h"

namespace treadline {

/// A bar in a corner of the screen.
struct ScreenBar {
  Ref<UiRect> Filling;
  float Width = 0;  // when it is full
  void Set(float share);
};

/// The tank's hit points, where one looks without searching. Fuel is for starts, and shown where they are.
class ConditionGUI final : public UniverseAuthoringBehaviour {
 public:
  ScreenBar HitPoints;
  CountLabel HitPointsLeft;
  static void Build(Object& hud);
  void OnCreate(Universe& worlds) override;
  void OnFrame() override;

 private:
  ecs::EntitySet players_;
  float shownShare_ = 1;
};

}  // namespace treadline
