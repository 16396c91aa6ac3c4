#pragma once

#include <vector>

#include "components/prelude.h"
#include "engine/ui.h"

namespace treadline {

/// Where a control stands.
struct HudLayoutEntry {
  Vec2 AnchorMin, AnchorMax, Pivot, Position, SizeDelta;
  Vec3 Scale;
};
HudLayoutEntry PoseOf(const UiRect& control);

/// Puts the controls of a level where one of its layouts wants them, and lets a control move up into the place of one
/// that is hidden.
class HudLayoutGUI final : public Component {
 public:
  static constexpr int LAYOUT_COUNT = 3, DEFAULT_LAYOUT = 3;
  /// Counted from 1.
  static inline int SelectedLayoutOverride = DEFAULT_LAYOUT;

  /// While one is hidden, the other stands in its place.
  struct HudSlotFallback {
    Ref<UiRect> Control, WhenHidden;
  };
  std::vector<Ref<UiRect>> Controls;
  std::vector<std::vector<HudLayoutEntry>> Layouts;  // an entry for each control; other lengths are no layout
  std::vector<HudSlotFallback> SlotFallbacks;

  /// The radio, which is often there alone, moves up into a place that is free.
  static void Build(Object& hud, UiRect& shells, UiRect& smoke, UiRect& radio);
  void OnFrame() override;

 private:
  bool Exists(int layout) const;
  void ApplyLayout(int layout);
  void UpdateFallbacks();
  void Place(size_t control);
  static bool IsHidden(const HudSlotFallback& fallback);
  size_t IndexOf(const Ref<UiRect>& control) const;

  int appliedLayout_ = 0;
  std::vector<bool> appliedFallbacks_;
};

}  // namespace treadline
