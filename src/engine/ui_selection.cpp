#include <SDL_scancode.h>

#include "engine/ui_fingers.h"

namespace engine {

namespace {

constexpr double FirstRepeat = .5, NextRepeat = .12;

}  // namespace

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
    if (other == nullptr || other == &from || !other->byKeys || !other->CanInteract()) continue;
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
    if (found != nullptr && found->byKeys && found->CanInteract()) return found;
  }
  return nullptr;
}

}  // namespace engine
