#include "ui/hud/hud_layout.h"

#include <algorithm>

#include "presentation/herp_element.h"
#include "ui/hud/skills.h"

namespace treadline {

HudLayoutEntry PoseOf(const UiRect& control) {
  return {control.anchorMin, control.anchorMax, control.pivot,
          control.position,  control.sizeDelta, control.Owner().LocalScale()};
}

namespace {

/// What moves by itself is told where its shown pose is now.
void Apply(const HudLayoutEntry& entry, UiRect& control) {
  Object& object = control.Owner();
  control.anchorMin = entry.AnchorMin;
  control.anchorMax = entry.AnchorMax;
  control.pivot = entry.Pivot;
  control.sizeDelta.y = entry.SizeDelta.y;
  if (!object.Find<SmokeSkillButtonGUI>()) control.sizeDelta.x = entry.SizeDelta.x;

  auto* motion = object.Find<ShownPose>();
  if (!motion) {
    object.SetLocalScale(entry.Scale);
    control.position = entry.Position;
    return;
  }
  motion->VisiblePosition = entry.Position;
  if (motion->Direction == ShowDirection::Scale)
    motion->VisibleScale = entry.Scale;
  else
    object.SetLocalScale(entry.Scale);
  if (auto* animator = dynamic_cast<GUIAnimator*>(motion)) {
    if (!MovesPosition(motion->Direction)) control.position = entry.Position;
    if (!object.ActiveInHierarchy()) return;
    if (animator->Percentage() >= 1) animator->ForceShow();
    if (animator->Percentage() <= 0) animator->ForceHide();
    return;
  }
  const auto* element = dynamic_cast<HerpElement*>(motion);
  if (!MovesPosition(motion->Direction) || (element && element->IsVisible())) control.position = entry.Position;
}

}  // namespace

void HudLayoutGUI::Build(Object& hud, UiRect& shells, UiRect& smoke, UiRect& radio) {
  HudLayoutGUI& layout = hud.Add<HudLayoutGUI>();
  layout.Controls = {shells, smoke, radio};
  layout.Layouts.resize(HudLayoutGUI::LAYOUT_COUNT);
  for (const Ref<UiRect>& control : layout.Controls)
    layout.Layouts[HudLayoutGUI::DEFAULT_LAYOUT - 1].push_back(PoseOf(*control));
  layout.SlotFallbacks = {{radio, shells}, {radio, smoke}};
}

void HudLayoutGUI::OnFrame() {
  if (SelectedLayoutOverride != appliedLayout_ && Exists(SelectedLayoutOverride))
    ApplyLayout(SelectedLayoutOverride);
  else if (Exists(appliedLayout_))
    UpdateFallbacks();
}

bool HudLayoutGUI::Exists(int layout) const {
  return layout > 0 && layout <= static_cast<int>(Layouts.size()) &&
         Layouts[static_cast<size_t>(layout - 1)].size() == Controls.size();
}

void HudLayoutGUI::ApplyLayout(int layout) {
  appliedLayout_ = layout;
  appliedFallbacks_.assign(SlotFallbacks.size(), false);
  for (size_t i = 0; i < SlotFallbacks.size(); ++i) appliedFallbacks_[i] = IsHidden(SlotFallbacks[i]);
  for (size_t i = 0; i < Controls.size(); ++i) Place(i);
}

void HudLayoutGUI::UpdateFallbacks() {
  if (appliedFallbacks_.size() != SlotFallbacks.size()) return ApplyLayout(appliedLayout_);
  for (size_t i = 0; i < SlotFallbacks.size(); ++i) {
    const bool isHidden = IsHidden(SlotFallbacks[i]);
    if (isHidden == appliedFallbacks_[i]) continue;
    appliedFallbacks_[i] = isHidden;
    Place(IndexOf(SlotFallbacks[i].Control));
  }
}

bool HudLayoutGUI::IsHidden(const HudSlotFallback& fallback) {
  return fallback.WhenHidden && !fallback.WhenHidden->Owner().ActiveSelf();
}

size_t HudLayoutGUI::IndexOf(const Ref<UiRect>& control) const {
  return static_cast<size_t>(std::find(Controls.begin(), Controls.end(), control) - Controls.begin());
}

void HudLayoutGUI::Place(size_t control) {
  if (control >= Controls.size() || !Controls[control]) return;
  const std::vector<HudLayoutEntry>& entries = Layouts[static_cast<size_t>(appliedLayout_ - 1)];
  HudLayoutEntry entry = entries[control];
  for (size_t i = 0; i < SlotFallbacks.size(); ++i) {
    const size_t hidden = IndexOf(SlotFallbacks[i].WhenHidden);
    if (!appliedFallbacks_[i] || !(SlotFallbacks[i].Control == Controls[control]) || hidden >= entries.size()) continue;
    const HudLayoutEntry& place = entries[hidden];  // size and scale stay its own
    entry.AnchorMin = place.AnchorMin;
    entry.AnchorMax = place.AnchorMax;
    entry.Pivot = place.Pivot;
    entry.Position = place.Position;
  }
  Apply(entry, *Controls[control]);
}

}  // namespace treadline
