#include <SDL.h>

#include <algorithm>
#include <cmath>

#include "engine/input.h"
#include "engine/text.h"
#include "engine/ui.h"

namespace engine {

// ---- what can be chosen

void Selectable::JoinRoom() { ShowState(); }

void Selectable::LeaveRoom() {
  inside_ = down_ = false;
  ShowState();
}

void Selectable::SetInteractable(bool interactable) {
  interactable_ = interactable;
  ShowState();
}

bool Selectable::CanInteract() const {
  if (!interactable_ || !IsActive()) return false;
  for (const Object* object = &Owner(); object != nullptr; object = object->Parent()) {
    const auto* group = object->Find<UiGroup>();
    if (group == nullptr || !group->IsActive()) continue;
    if (!group->IsInteractable()) return false;
    if (group->ignoresParents) break;
  }
  return true;
}

void Selectable::GroupChanged() { ShowState(); }

uint16_t Selectable::Handles() const {
  return UiEvent::Enter | UiEvent::Exit | UiEvent::Down | UiEvent::Up | UiEvent::Select | UiEvent::Deselect;
}

void Selectable::OnPointer(PointerEvent& event) {
  switch (event.kind) {
    case UiEvent::Enter:
      inside_ = true;
      break;
    case UiEvent::Exit:
      inside_ = false;
      break;
    case UiEvent::Down:
      down_ = true;
      Engine::Current().Get<Ui>().Select(&Owner());
      break;
    case UiEvent::Up:
      down_ = false;
      break;
    case UiEvent::Select:
      selected_ = true;
      break;
    case UiEvent::Deselect:
      selected_ = false;
      break;
    default:
      return;
  }
  ShowState();
}

void Selectable::ShowState() {
  const State state = !CanInteract()     ? State::Disabled
                      : down_ && inside_ ? State::Pressed
                      : selected_        ? State::Selected
                      : inside_          ? State::Highlighted
                                         : State::Normal;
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

// ---- values

namespace {

constexpr float KeyStep = .1f;

/// Where the pointer is between the left and the right end.
float ShareAt(const UiRect& rect, Vec2 pixel, float otherwise) {
  const std::optional<Vec2> at = rect.FromScreen(pixel);
  const Rect area = rect.Local();
  return at && area.size.x > 0 ? std::clamp((at->x - area.min.x) / area.size.x, 0.f, 1.f) : otherwise;
}

/// Adds what was typed; "\b" takes the last letter away, however many bytes it has.
std::string Edited(std::string text, std::string_view typed) {
  for (const char letter : typed) {
    if (letter != '\b') {
      if (static_cast<unsigned char>(letter) >= ' ') text += letter;
      continue;
    }
    while (!text.empty() && (static_cast<unsigned char>(text.back()) & 0xC0) == 0x80) text.pop_back();
    if (!text.empty()) text.pop_back();
  }
  return text;
}

/// Phones show their keyboard.
void AskForText(bool wanted) {
  if (SDL_WasInit(SDL_INIT_VIDEO) == 0 || SDL_HasScreenKeyboardSupport() == SDL_FALSE) return;
  wanted ? SDL_StartTextInput() : SDL_StopTextInput();
}

}  // namespace

template <class V>
uint16_t ValueControl<V>::Handles() const {
  if constexpr (std::is_same_v<V, float>) {
    return Selectable::Handles() | UiEvent::DragPrepare | UiEvent::Drag;
  } else {
    return Selectable::Handles() | UiEvent::Click | UiEvent::Submit;
  }
}

template <class V>
void ValueControl<V>::OnPointer(PointerEvent& event) {
  Selectable::OnPointer(event);
  if constexpr (std::is_same_v<V, bool>) {
    if (event.kind == UiEvent::Click || event.kind == UiEvent::Submit) Set(!value_);
  } else if constexpr (std::is_same_v<V, float>) {
    if (event.kind == UiEvent::DragPrepare) event.useDragThreshold = false;
    if (event.kind != UiEvent::Down && event.kind != UiEvent::Drag) return;
    if (const auto* rect = Owner().template Find<UiRect>()) Set(ShareAt(*rect, event.pixel, value_));
  } else {
    if (event.kind == UiEvent::Select) AskForText(true);
    if (event.kind == UiEvent::Deselect) AskForText(false);
  }
}

template <class V>
bool ValueControl<V>::OnMove(Vec2 direction) {
  if constexpr (std::is_same_v<V, float>) {
    if (direction.x == 0) return false;
    Set(std::clamp(value_ + (direction.x > 0 ? KeyStep : -KeyStep), 0.f, 1.f));
    return true;
  }
  return false;
}

template <class V>
void ValueControl<V>::OnFrame() {
  if constexpr (std::is_same_v<V, std::string>) {
    const std::string_view typed = Engine::Current().Get<Input>().TypedText();
    if (!typed.empty() && Engine::Current().Get<Ui>().Selected() == &Owner() && CanInteract()) {
      Set(Edited(value_, typed));
    }
  }
}

template <class V>
void ValueControl<V>::Show() {
  Object* shown = display.Get();
  if (shown == nullptr) return;
  if constexpr (std::is_same_v<V, bool>) {
    shown->SetActive(value_);
  } else if constexpr (std::is_same_v<V, float>) {
    if (auto* rect = shown->Find<UiRect>()) rect->anchorMax.x = value_;
  } else {
    if (auto* label = shown->Find<Label>()) label->text.Set(Fonts::Escape(value_));
  }
}

template class ValueControl<bool>;
template class ValueControl<float>;
template class ValueControl<std::string>;

// ---- scrolling

namespace {

constexpr float GlideSeconds = .4f, ReturnSeconds = .08f, MeasureSeconds = .05f, Stopped = 1;
constexpr float UnitsPerNotch = 120;

}  // namespace

void ScrollView::JoinRoom() { UiRect::NoticeBeside(*this, false); }
void ScrollView::LeaveRoom() {
  UiRect::NoticeBeside(*this, true);
  pointer_ = -1;
  velocity = {};
}

uint16_t ScrollView::Handles() const {
  return UiEvent::DragPrepare | UiEvent::DragBegin | UiEvent::Drag | UiEvent::DragEnd;
}

void ScrollView::OnPointer(PointerEvent& event) {
  const auto* window = Owner().Find<UiRect>();
  UiRect* moved = content.Get();
  if (window == nullptr || moved == nullptr) return;
  if (event.kind == UiEvent::DragPrepare && pointer_ < 0) velocity = {};
  const std::optional<Vec2> at = window->FromScreen(event.pixel);
  if (event.kind == UiEvent::DragBegin && pointer_ < 0 && at) {
    pointer_ = event.pointer;
    grabbed_ = *at;
  } else if (event.kind == UiEvent::Drag && event.pointer == pointer_ && at) {
    Vec2 way = (*at - grabbed_) * Vec2(horizontal ? 1 : 0, vertical ? 1 : 0);
    grabbed_ = *at;
    // Beyond its edge the content follows more and more slowly.
    const Vec2 beyond = Overshoot(*moved), size = window->Local().size;
    for (int axis = 0; axis < 2; ++axis) {
      if (beyond[axis] * way[axis] > 0) way[axis] *= std::exp(-6 * std::abs(beyond[axis]) / std::max(size[axis], 1.f));
    }
    moved->position += way;
  } else if (event.kind == UiEvent::DragEnd && event.pointer == pointer_) {
    pointer_ = -1;
  }
}

void ScrollView::OnWheel(Vec2 notches) {
  const float sideways = vertical ? -notches.x : notches.y - notches.x;
  velocity += Vec2(horizontal ? sideways : 0, vertical ? -notches.y : 0) * (UnitsPerNotch / GlideSeconds);
}

void ScrollView::Reveal(const UiRect& rect) {
  const auto* window = Owner().Find<UiRect>();
  if (window == nullptr) return;
  const Rect area = window->Local();
  const std::array<Vec3, 4> corners = rect.WorldCorners();
  const Vec2 low = Owner().ToLocal(corners[0]), high = Owner().ToLocal(corners[2]);
  for (int axis = 0; axis < 2; ++axis) {
    if (!(axis == 0 ? horizontal : vertical)) continue;
    const float before = area.min[axis] - low[axis], behind = area.Max()[axis] - high[axis];
    velocity[axis] = (before > 0 ? before : std::min(behind, 0.f)) / GlideSeconds;
  }
}

/// How far the content has left the edge that it should cover, to the right and upwards.
Vec2 ScrollView::Overshoot(const UiRect& moved) const {
  const auto* window = Owner().Find<UiRect>();
  if (window == nullptr) return {};
  const Rect area = window->Local();
  const std::array<Vec3, 4> corners = moved.WorldCorners();
  const Vec2 low = Owner().ToLocal(corners[0]), high = Owner().ToLocal(corners[2]);
  const Vec2 areaHigh = area.Max();
  Vec2 beyond{};
  // What is smaller than the window rests at its start: on the left, at the top.
  if (horizontal) {
    beyond.x =
        low.x > area.min.x || high.x - low.x <= area.size.x ? low.x - area.min.x : std::min(high.x - areaHigh.x, 0.f);
  }
  if (vertical) {
    beyond.y =
        high.y < areaHigh.y || high.y - low.y <= area.size.y ? high.y - areaHigh.y : std::max(low.y - area.min.y, 0.f);
  }
  return beyond;
}

void ScrollView::OnFrame() {
  UiRect* moved = content.Get();
  const float seconds = Engine::Current().Now().unscaledDelta;
  if (moved == nullptr || seconds <= 0) return;
  if (IsDragged()) {
    const float weight = 1 - std::exp(-seconds / MeasureSeconds);
    velocity += ((moved->position - lastPosition_) / seconds - velocity) * weight;
  } else {
    const Vec2 beyond = Overshoot(*moved);
    for (int axis = 0; axis < 2; ++axis) {
      if (beyond[axis] != 0) {
        moved->position[axis] -= beyond[axis] * (1 - std::exp(-seconds / ReturnSeconds));
        velocity[axis] *= std::exp(-seconds / ReturnSeconds);
      }
      // The way is the same at any frame rate: velocity x GlideSeconds in all.
      const float kept = std::exp(-seconds / GlideSeconds);
      moved->position[axis] += velocity[axis] * GlideSeconds * (1 - kept);
      velocity[axis] *= kept;
      if (std::abs(velocity[axis]) < Stopped) velocity[axis] = 0;
    }
  }
  lastPosition_ = moved->position;
}

}  // namespace engine
