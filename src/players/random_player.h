#pragma once

#include "authoring/entity_initializer.h"
#include "engine/ui.h"

namespace treadline {

/// Single touches without a finger: each event goes to the nearest target at its place, and no other comes with it.
class UIClickUtility {
 public:
  static void SimulateClickAtPoint(Vec2 pixel) { Send(UiEvent::Click, pixel); }
  static void SimulatePressAtPoint(Vec2 pixel) { Send(UiEvent::Down, pixel); }
  static void SimulateReleaseAtPoint(Vec2 pixel) { Send(UiEvent::Up, pixel); }
  static void SimulateClickAtWorldPosition(Vec3 position);
  static Vec3 GetRealPositionForUIElement(const Component& element) { return element.Owner().World().position; }

 private:
  static void Send(UiEvent kind, Vec2 pixel);
};

/// Taps anywhere, again and again, once it has been switched on and a scene has begun.
class MonkeyTestController final : public Component, public IUniverseInitializationCompletedListener {
 public:
  int DelayBetweenClicks = 500;  // milliseconds; at least a frame
  Ref<UiRect> ClickPoint;        // a mark where it tapped last
  void OnUniverseInitializationCompleted(Universe& universe) override;
  void SwitchToClickMode();
  void OnFrame() override;

 private:
  void SimulateClick();
  Entity entity_;
  bool isClicking_ = false;
  double nextClick_ = 0;
};

}  // namespace treadline
