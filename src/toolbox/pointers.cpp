#include "toolbox/pointers.h"

#include "engine/engine.h"

namespace toolbox {

void PointerEventsHandler::OnPointer(PointerEvent& event) {
  Button::OnPointer(event);
  if (!CanInteract()) return;
  if (event.kind == UiEvent::Down) onPointerDown();
  if (event.kind == UiEvent::Up) onPointerUp();
}

std::vector<UIRaycastReceiver> UIGraphicRegistry::GetGraphicsForCanvas(const Canvas& canvas) {
  std::vector<UIRaycastReceiver> receivers;
  for (Graphic* graphic : canvas.Owner().FindAllBelow<Graphic>())
    if (graphic->takesPointer && graphic->IsActive())
      receivers.push_back({Ref<Graphic>(graphic), static_cast<int>(receivers.size())});
  return receivers;
}

/// Returns the receivers of this canvas at a pixel, from front to back: graphics that receive pointer events.
std::vector<UIRaycastReceiver> UIGraphicRaycaster::Raycast(Vec2 pixel) const {
  const std::vector<UIRaycastReceiver> receivers = UIGraphicRegistry::GetGraphicsForCanvas(canvas);
  std::vector<UIRaycastReceiver> hits;
  for (const Ref<Object>& object : Engine::Current().Get<Ui>().HitsAt(pixel)) {
    const Graphic* graphic = object->Find<Graphic>();  // if it is null, no receiver matches
    const auto hit = std::ranges::find_if(receivers, [&](const auto& each) { return each.Target.Get() == graphic; });
    if (hit != receivers.end()) hits.push_back(*hit);
  }
  return hits;
}

}  // namespace toolbox
