#pragma once

#include <vector>

#include "engine/ui.h"
#include "toolbox/forward.h"

namespace toolbox {

/// A control that tells when a finger goes down on it and up again; `clicked` tells the rest. All are silent while it
/// can't be used.
class PointerEventsHandler : public Button {
 public:
  Signal<> onPointerDown, onPointerUp;
  uint16_t Handles() const override { return Button::Handles() | UiEvent::Down | UiEvent::Up; }
  void OnPointer(PointerEvent& event) override;
};

/// For a panel that lies in something that can be tapped: a click on the panel ends here.
class PointerClickBlocker final : public Component, public PointerTarget {
 public:
  uint16_t Handles() const override { return UiEvent::Click | UiEvent::Enter; }
  void OnPointer(PointerEvent&) override {}
};

/// Something that can be touched.
struct UIRaycastReceiver {
  Ref<Graphic> Target;
  int Depth = 0;  // higher ones lie in front
};

struct UIGraphicRegistry {
  /// All that a canvas shows, from back to front.
  static std::vector<UIRaycastReceiver> GetGraphicsForCanvas(const Canvas& canvas);
};

/// What lies under a pixel on one canvas, whatever other canvases lie before it: buttons under buttons.
struct UIGraphicRaycaster {
  const Canvas& canvas;
  /// From front to back.
  std::vector<UIRaycastReceiver> Raycast(Vec2 pixel) const;
};

}  // namespace toolbox
