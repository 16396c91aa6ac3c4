#include "engine/ui_fingers.h"

#include <SDL_scancode.h>

#include <cmath>

#include "engine/app.h"

namespace engine {

namespace {

constexpr float DragThreshold = 10.f / 1080;  // of the screen's height
constexpr double DoubleClick = .3, FirstRepeat = .5, NextRepeat = .12;

// What ends something reaches also those that were hidden or switched off meanwhile.
constexpr uint16_t Endings = UiEvent::Exit | UiEvent::Up | UiEvent::DragEnd | UiEvent::Deselect;

bool Handles(const PointerTarget& target, UiEvent kind) {
  return (target.Handles() & static_cast<uint16_t>(kind)) != 0;
}

/// Hidden, destroyed, or a button that was switched off.
bool IsLost(const Ref<Object>& object) {
  if (!object || !object->ActiveInHierarchy()) return true;
  const Selectable* selectable = object->Find<Selectable>();
  return selectable != nullptr && !selectable->CanInteract();
}

}  // namespace

Ui::Fingers::Pointer& Ui::Fingers::Find(int id) {
  for (Pointer& pointer : pointers_) {
    if (pointer.id == id) return pointer;
  }
  pointers_.push_back({});
  pointers_.back().id = id;
  return pointers_.back();
}

Object* Ui::Fingers::Top(Vec2 pixel) {
  hits_.clear();
  ui.tree_->FindHits(pixel, hits_, true);
  return hits_.empty() ? nullptr : hits_[0];
}

Object* Ui::Fingers::HandlerOf(Object* from, UiEvent kind) {
  for (Object* object = from; object != nullptr; object = object->Parent()) {
    for (const auto& component : object->Components()) {
      const auto* target = dynamic_cast<PointerTarget*>(component.get());
      if (target != nullptr && component->IsActive() && engine::Handles(*target, kind)) return object;
    }
  }
  return nullptr;
}

void Ui::Fingers::Deliver(Object* object, PointerEvent& event) {
  if (object == nullptr) return;
  const bool ends = (Endings & static_cast<uint16_t>(event.kind)) != 0;
  for (size_t i = 0; i < object->Components().size(); ++i) {
    Component& component = *object->Components()[i];
    auto* target = dynamic_cast<PointerTarget*>(&component);
    if (target == nullptr || !engine::Handles(*target, event.kind)) continue;
    const auto* selectable = dynamic_cast<Selectable*>(&component);
    if (!ends && (!component.IsActive() || (selectable != nullptr && !selectable->CanInteract()))) continue;
    try {
      target->OnPointer(event);
    } catch (...) {
      Engine::LogFailure(component, "OnPointer");
    }
  }
}

PointerEvent Ui::Fingers::Event(const Pointer& pointer, UiEvent kind) const {
  return {.kind = kind, .pointer = pointer.id, .pixel = pointer.pixel, .clicks = pointer.clicks};
}

void Ui::Fingers::Send(PointerEvent event) { Deliver(HandlerOf(Top(event.pixel), event.kind), event); }

void Ui::Fingers::Read() {
  for (Pointer& pointer : pointers_) DropLost(pointer);
  Input& input = Engine::Current().Get<Input>();
  for (const Touch& touch : input.Touches()) Take(touch);
  if (const std::optional<Vec2> mouse = input.HoveringMouse()) {
    Pointer& pointer = Find(0);
    ui.tree_->Refresh();
    if (pointer.pixel != *mouse || hoveredTree_ != ui.tree_->version) {
      pointer.pixel = *mouse;
      hoveredTree_ = ui.tree_->version;
      Hover(pointer, Top(*mouse));
    }
  }
  if (const Vec2 wheel = input.Wheel(); wheel != Vec2{}) {
    const Object* top = Top(input.PointerPixel());
    if (auto* window = top != nullptr ? top->FindAbove<ScrollView>() : nullptr) window->OnWheel(wheel);
  }
  Navigate();
}

void Ui::Fingers::Take(const Touch& touch) {
  Pointer& pointer = Find(touch.id);
  if (touch.phase == Phase::Began) {
    pointer.pixel = pointer.start = touch.pixel;
    Press(pointer, Top(touch.pixel));
  } else if (pointer.down) {
    if (pointer.pixel != touch.pixel) Move(pointer, touch.pixel);
    if (touch.phase == Phase::Ended) Release(pointer, touch.cancelled);
  }
}

void Ui::Fingers::Hover(Pointer& pointer, Object* top) {
  Object* const before = pointer.entered.Get();
  Object* const now = HandlerOf(top, UiEvent::Enter);
  if (before == now) return;
  pointer.entered = now;
  PointerEvent exit = Event(pointer, UiEvent::Exit), enter = Event(pointer, UiEvent::Enter);
  Deliver(before, exit);
  Deliver(now, enter);
}

void Ui::Fingers::Press(Pointer& pointer, Object* top) {
  pointer.down = pointer.mayClick = pointer.useThreshold = true;
  pointer.dragging = false;
  Hover(pointer, top);
  if (selected && HandlerOf(top, UiEvent::Select) != selected.Get()) Select(nullptr);

  Object* const pressed = HandlerOf(top, UiEvent::Down);
  pointer.pressed = pressed != nullptr ? pressed : HandlerOf(top, UiEvent::Click);
  const double now = Engine::Current().Now().unscaledTime;
  const bool again = pointer.pressed && pointer.pressed == pointer.lastPressed && now - pointer.lastClick < DoubleClick;
  pointer.clicks = again ? pointer.clicks + 1 : 1;
  pointer.lastPressed = pointer.pressed;
  pointer.lastClick = now;
  pointer.dragged = HandlerOf(top, UiEvent::Drag);

  PointerEvent down = Event(pointer, UiEvent::Down), prepare = Event(pointer, UiEvent::DragPrepare);
  Deliver(pressed, down);
  Deliver(pointer.dragged.Get(), prepare);
  pointer.useThreshold = prepare.useDragThreshold;
}

void Ui::Fingers::Move(Pointer& pointer, Vec2 pixel) {
  const Vec2 delta = pixel - pointer.pixel, way = pixel - pointer.start;
  pointer.pixel = pixel;
  Hover(pointer, Top(pixel));
  if (!pointer.dragged) return;
  const float threshold = pointer.useThreshold ? DragThreshold * Engine::Current().Get<App>().ScreenSize().y : 0;
  if (!pointer.dragging && std::hypot(way.x, way.y) >= threshold) StartDrag(pointer);
  if (!pointer.dragging) return;
  PointerEvent drag = Event(pointer, UiEvent::Drag);
  drag.delta = delta;
  Deliver(pointer.dragged.Get(), drag);
}

void Ui::Fingers::StartDrag(Pointer& pointer) {
  pointer.dragging = true;
  PointerEvent begin = Event(pointer, UiEvent::DragBegin);
  begin.delta = pointer.pixel - pointer.start;
  if (pointer.pressed != pointer.dragged) {
    // A strip is dragged by its cards: they are let go without a click.
    PointerEvent up = Event(pointer, UiEvent::Up);
    Object* const pressed = pointer.pressed.Get();
    pointer.pressed = {};
    Deliver(pressed, up);
  }
  pointer.mayClick = false;
  Deliver(pointer.dragged.Get(), begin);
}

void Ui::Fingers::Release(Pointer& pointer, bool cancelled) {
  Object* const top = cancelled ? nullptr : Top(pointer.pixel);
  Object* const pressed = pointer.pressed.Get();
  Object* const dragged = pointer.dragging ? pointer.dragged.Get() : nullptr;
  const bool clicks = pointer.mayClick && pressed != nullptr && HandlerOf(top, UiEvent::Click) == pressed;
  PointerEvent up = Event(pointer, UiEvent::Up), click = Event(pointer, UiEvent::Click),
               drop = Event(pointer, UiEvent::Drop), end = Event(pointer, UiEvent::DragEnd),
               exit = Event(pointer, UiEvent::Exit);
  Object* const entered = pointer.id != 0 || cancelled ? pointer.entered.Get() : nullptr;  // a mouse stays
  if (entered != nullptr) pointer.entered = {};
  pointer.pressed = pointer.dragged = {};
  pointer.down = pointer.dragging = pointer.mayClick = false;
  Deliver(pressed, up);
  if (clicks) Deliver(pressed, click);
  if (dragged != nullptr && !cancelled) Deliver(HandlerOf(top, UiEvent::Drop), drop);
  Deliver(dragged, end);
  Deliver(entered, exit);
}

/// What was hidden or switched off under a finger hears that the finger is gone, and never of a click.
void Ui::Fingers::DropLost(Pointer& pointer) {
  const bool pressLost = pointer.pressed != Ref<Object>() && IsLost(pointer.pressed);
  const bool dragLost = pointer.dragging && IsLost(pointer.dragged);
  PointerEvent up = Event(pointer, UiEvent::Up), end = Event(pointer, UiEvent::DragEnd);
  Object* const pressed = pressLost ? pointer.pressed.Get() : nullptr;
  Object* const dragged = dragLost ? pointer.dragged.Get() : nullptr;
  if (pressLost) {
    pointer.pressed = {};
    pointer.mayClick = false;
  }
  if (dragLost) {
    pointer.dragged = {};
    pointer.dragging = false;
  }
  Deliver(pressed, up);
  Deliver(dragged, end);
}

// ---- selection

void Ui::Fingers::Select(Object* object) {
  if (selecting || selected.Get() == object) return;
  selecting = true;
  PointerEvent away{.kind = UiEvent::Deselect}, here{.kind = UiEvent::Select};
  Object* const before = selected.Get();
  selected = object;
  Deliver(before, away);
  Deliver(object, here);
  selecting = false;
}

void Ui::Fingers::Navigate() {
  Input& input = Engine::Current().Get<Input>();
  ActionMap& actions = input.Map("Ui");
  const Vec2 direction = actions.Find("Move").Value();
  const double now = Engine::Current().Now().unscaledTime;
  bool used = false;
  if (input.PressedNow(SDL_SCANCODE_TAB)) {
    const bool back = input.IsHeld(SDL_SCANCODE_LSHIFT) || input.IsHeld(SDL_SCANCODE_RSHIFT);
    const Selectable* from = selected ? selected->Find<Selectable>() : nullptr;
    if (const Selectable* next = Next(from, back ? -1 : 1)) Show(*next);
    used = true;
  } else if (direction != Vec2{} && (direction != heldDirection_ || now >= nextMove_)) {
    nextMove_ = now + (direction != heldDirection_ ? FirstRepeat : NextRepeat);
    used = MoveSelection(direction);
  }
  heldDirection_ = direction;
  if (!used && selected && actions.Find("Submit").PressedNow()) {
    PointerEvent submit{.kind = UiEvent::Submit};
    Deliver(selected.Get(), submit);
  }
}

bool Ui::Fingers::MoveSelection(Vec2 direction) {
  Selectable* from = selected ? selected->Find<Selectable>() : nullptr;
  if (from != nullptr && from->CanInteract() && from->OnMove(direction)) return true;
  const Selectable* to = from != nullptr ? Neighbour(*from, direction) : Next(nullptr, 1);
  if (to == nullptr) return false;
  Show(*to);
  return true;
}

/// Selects it and brings it into every window that it is seen through.
void Ui::Fingers::Show(const Selectable& next) {
  const Ref<UiRect> rect = next.Owner().Find<UiRect>();
  Select(&next.Owner());
  for (const Object* above = rect ? rect->Owner().Parent() : nullptr; above != nullptr; above = above->Parent()) {
    if (auto* window = above->Find<ScrollView>()) window->Reveal(*rect);
  }
}

Selectable* Ui::Fingers::Neighbour(const Selectable& from, Vec2 direction) {
  const Ref<Selectable>& chained = direction.x < 0 ? from.left : from.right;
  if (direction.x != 0 && chained) return chained.Get();
  const auto middle = [](const UiRect& rect) {
    const std::array<Vec3, 4> corners = rect.WorldCorners();
    return Vec2(corners[0] + corners[2]) / 2.f;
  };
  const UiRect* here = from.Owner().Find<UiRect>();
  if (here == nullptr) return nullptr;
  const Vec2 start = middle(*here);
  Selectable* best = nullptr;
  float bestScore = 0;
  ui.tree_->Refresh();
  for (const Tree::Node& node : ui.tree_->nodes) {
    auto* other = node.rect->Owner().Find<Selectable>();
    if (other == nullptr || other == &from || !other->CanInteract()) continue;
    const Vec2 way = middle(*node.rect) - start;
    const float ahead = way.x * direction.x + way.y * direction.y;
    const float score = ahead / (way.x * way.x + way.y * way.y + 1e-6f);
    if (ahead > 0 && score > bestScore) bestScore = score, best = other;
  }
  return best;
}

/// In the order of drawing, and around at the ends, so that each can be reached.
Selectable* Ui::Fingers::Next(const Selectable* from, int step) {
  ui.tree_->Refresh();
  const auto& nodes = ui.tree_->nodes;
  const int count = static_cast<int>(nodes.size());
  int at = step > 0 ? -1 : count;
  for (int i = 0; i < count; ++i) {
    if (from != nullptr && &nodes[i].rect->Owner() == &from->Owner()) at = i;
  }
  for (int walked = 0; walked < count; ++walked) {
    at = (at + step + count) % count;
    auto* found = nodes[at].rect->Owner().Find<Selectable>();
    if (found != nullptr && found->CanInteract()) return found;
  }
  return nullptr;
}

}  // namespace engine
