#include <algorithm>
#include <bit>

#include "engine/ui.h"
#include "engine/ui_tree.h"

namespace engine {

namespace {

/// Children that a layout arranges, in their order.
template <class Visit>
void EachChild(const Object& object, const Visit& visit) {
  for (const Object* child : object.Children()) {
    if (!child->ActiveSelf()) continue;
    if (UiRect* rect = child->Find<UiRect>()) visit(*rect);
  }
}

}  // namespace

float Ui::Preferred(const UiRect& rect, int axis) {
  float preferred = -1, minimum = 0;
  if (const LayoutSize* size = rect.beside_.size.Get()) {
    preferred = size->preferred[axis];
    minimum = size->minimum[axis];
  }
  if (preferred < 0 && rect.beside_.layout) preferred = rect.beside_.layout.As<Layout>()->Preferred(axis);
  if (preferred < 0 && rect.beside_.graphic != nullptr) preferred = rect.beside_.graphic->PreferredSize()[axis];
  return preferred < 0 && minimum == 0 ? -1 : std::max(preferred, minimum);
}

void RowLayout::JoinRoom() { UiRect::NoticeBeside(*this, false); }
void RowLayout::LeaveRoom() { UiRect::NoticeBeside(*this, true); }

/// What it takes in a layout: its own measure or, without one, what it would like.
float UiRect::Extent(int axis) const {
  const float own = Local().size[axis];
  if (HasOwnExtent(axis)) return own;
  const float preferred = Ui::Preferred(*this, axis);
  return preferred < 0 ? own : preferred;
}

float RowLayout::Preferred(int axis) const {
  const bool along = axis == (column ? 1 : 0);
  float sum = 0, largest = 0;
  int count = 0;
  EachChild(Owner(), [&](const UiRect& child) {
    const float extent = child.Extent(axis);
    sum += extent;
    largest = std::max(largest, extent);
    ++count;
  });
  const float around = axis == 0 ? padding[0] + padding[1] : padding[2] + padding[3];
  return around + (along ? sum + gap * static_cast<float>(std::max(count - 1, 0)) : largest);
}

void RowLayout::Arrange(int axis) {
  auto* rect = Owner().Find<UiRect>();
  if (rect == nullptr) return;
  if (!rect->HasOwnExtent(axis)) rect->SetExtent(axis, Preferred(axis));
  const Rect area = rect->Local();
  const bool along = axis == (column ? 1 : 0);
  // Rows run from the left, columns from the top.
  float at = axis == 0 ? area.min.x + padding[0] : area.Max().y - padding[2];
  EachChild(Owner(), [&](UiRect& child) {
    const float extent = child.Extent(axis);
    if (!child.HasOwnExtent(axis)) child.SetExtent(axis, extent);
    if (!along) return;
    const float from = axis == 0 ? at : at - extent;
    child.Settle();  // what was moved as an object is known before it is placed
    child.position[axis] = from + extent * child.pivot[axis] - child.AnchorIn(area)[axis];
    at += axis == 0 ? extent + gap : -(extent + gap);
  });
}

/// What an arrangement depends on, as one number.
uint64_t Ui::Tree::SignatureOf(const UiRect& rect, const Layout& layout, int axis) {
  uint64_t sum = 5;
  const auto mix = [&sum](uint32_t value) { sum = (sum ^ value) * 0x100000001b3u; };
  const auto mixFloat = [&mix](float value) { mix(std::bit_cast<uint32_t>(value)); };
  if (const auto* row = dynamic_cast<const RowLayout*>(&layout)) {
    mixFloat(row->gap);
    for (const float side : row->padding) mixFloat(side);
    mix(row->column ? 1 : 0);
  } else {
    mixFloat(layout.Preferred(axis));
  }
  mixFloat(rect.Local().size[axis]);
  EachChild(rect.Owner(), [&](const UiRect& child) {
    mixFloat(child.Extent(axis));
    mix(child.Ticket().slot);
  });
  return sum;
}

void Ui::Tree::Arrange(const UiRect* within) {
  Refresh();
  for (const Node& node : nodes) {
    if (node.rect->beside_.components != node.rect->Owner().Components().size()) node.rect->LookBeside();
  }
  PlaceAll();
  bool arranged = false;
  for (int axis = 0; axis < 2; ++axis) {
    for (const Node& node : nodes) {
      UiRect& rect = *node.rect;
      const Component* component = rect.beside_.layout.Get();
      if (component == nullptr || !component->IsActive()) continue;
      if (within == nullptr || rect.Owner().IsBelow(within->Owner()))
        arranged |= ArrangeOne(rect, axis, within != nullptr);
    }
  }
  if (arranged) PlaceAll();
}

bool Ui::Tree::ArrangeOne(UiRect& rect, int axis, bool force) {
  const Ref<Component> component = rect.beside_.layout;
  Layout& layout = *component.As<Layout>();
  if (!force && SignatureOf(rect, layout, axis) == rect.arranged_[axis]) return false;
  try {
    layout.Arrange(axis);
  } catch (...) {
    Engine::LogFailure(*component, "Arrange");
  }
  rect.arranged_[axis] = SignatureOf(rect, layout, axis);
  return true;
}

void Ui::Tree::PlaceAll() {
  for (const Sheet& sheet : sheets) {
    if (UiRect* above = nodes[sheet.first].above) above->Settle();
    for (size_t i = sheet.first; i < sheet.end; ++i) nodes[i].rect->Place(nodes[i].above);
  }
}

void Ui::Arrange() { tree_->Arrange(nullptr); }
void Ui::Rebuild(UiRect& rect) { tree_->Arrange(&rect); }

}  // namespace engine
