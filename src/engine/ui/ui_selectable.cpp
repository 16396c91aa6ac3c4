#include "engine/ui.h"

namespace engine {

void Selectable::JoinEngine() { ShowState(); }

void Selectable::LeaveEngine() {
  inside_ = down_ = false;
  ShowState();
}

void Selectable::SetInteractable(bool interactable) {
  interactable_ = interactable;
  ShowState();
}

bool Selectable::CanInteract() const {
  return interactable_ && IsActive() && UiGroup::IsCanvasGroupInteractable(Owner());
}

bool UiGroup::IsCanvasGroupInteractable(const Object& element) {
  for (const Object* object = &element; object != nullptr; object = object->Parent()) {
    const auto* group = object->Find<UiGroup>();
    if (group == nullptr || !group->IsActive()) continue;
    if (!group->IsInteractable()) return false;
    if (group->ignoresParents) break;
  }
  return true;
}

void Selectable::UiGroupChanged() { ShowState(); }

uint16_t Selectable::Handles() const {
  return UiEvent::Enter | UiEvent::Exit | UiEvent::Down | UiEvent::Up | UiEvent::Select | UiEvent::Deselect;
}

void Selectable::OnPointer(PointerEvent& event) {
  const bool isOwnEvent = Includes(Selectable::Handles(), event.kind);  // not one that only a subclass handles
  if (!isOwnEvent) return;
  if (event.kind == UiEvent::Enter) inside_ = true;
  if (event.kind == UiEvent::Exit) inside_ = false;
  if (event.kind == UiEvent::Down) down_ = true;
  if (event.kind == UiEvent::Up) down_ = false;
  ShowState();
}

Selectable::State Selectable::FindState() const {
  if (!CanInteract()) return State::Disabled;
  if (down_ && inside_) return State::Pressed;
  const Ui& ui = Engine::Current().Get<Ui>();
  if (ui.Selected() == &Owner() && ui.ShowsSelection()) return State::Selected;
  return inside_ ? State::Highlighted : State::Normal;
}

void Selectable::ShowState() {
  const State state = FindState();
  if (state == shown_) return;
  shown_ = state;
  StateChanged(state);
}

void Selectable::StateChanged(State state) {
  Graphic* shown = target ? target.Get() : Owner().Find<Graphic>();
  if (shown == nullptr) return;
  shown->tint = state == State::Disabled      ? tints.disabled
                : state == State::Pressed     ? tints.pressed
                : state == State::Highlighted ? tints.highlighted
                                              : Color{};
}

uint16_t Button::Handles() const { return Selectable::Handles() | UiEvent::Click | UiEvent::Submit; }

void Button::OnPointer(PointerEvent& event) {
  Selectable::OnPointer(event);
  if (event.kind == UiEvent::Click || event.kind == UiEvent::Submit) clicked();
}

}  // namespace engine
