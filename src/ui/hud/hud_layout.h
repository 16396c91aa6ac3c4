#pragma once

#include <filesystem>
#include <string>
#include <utility>
#include <vector>

#include "components/prelude.h"
#include "engine/ui.h"

namespace treadline {

/// Where a control stands.
struct HudLayoutEntry {
  Vec2 AnchorMin, AnchorMax, Pivot, Position, SizeDelta;
  Vec3 Scale;
};

/// content/settings/hud.txt: for each layout the controls that it places, by name.
struct HudLayouts {
  std::vector<std::vector<std::pair<std::string, HudLayoutEntry>>> Layouts;
  static HudLayouts Read();
};

/// Puts the controls of a level where one of its layouts wants them, and lets a control move up into the place of one
/// that is hidden.
class HudLayoutGUI final : public Component {
 public:
  static constexpr int LAYOUT_COUNT = 3, DEFAULT_LAYOUT = 3;
  /// Counted from 1.
  static inline int SelectedLayoutOverride = DEFAULT_LAYOUT;
  /// Every control is there, wanted or not.
  static inline bool ShowAll = false;

  /// While one is hidden, the other stands in its place.
  struct HudSlotFallback {
    Ref<UiRect> Control, WhenHidden;
  };
  std::vector<Ref<UiRect>> Controls;
  std::vector<std::vector<HudLayoutEntry>> Layouts;  // an entry for each control; other lengths are no layout
  std::vector<HudSlotFallback> SlotFallbacks;

  /// The radio, which is often there alone, moves up into a place that is free.
  static void Build(Object& hud);
  void OnFrame() override;
  void OnLate() override;

  // For authors.
  /// Takes the controls as they stand for a layout, counted from 1. One that only stands in for another keeps its own
  /// place.
  void Store(int layout);
  void ApplyAuthored(int layout);
  /// Where a control stands while it is shown.
  static HudLayoutEntry ReadEntry(const UiRect& control);
  /// All layouts as the file has them; true when that could be written.
  bool Write() const;

 private:
  bool Exists(int layout) const;
  void ApplyLayout(int layout);
  void UpdateFallbacks();
  void Place(size_t control);
  static bool IsHidden(const HudSlotFallback& fallback);
  size_t IndexOf(const Ref<UiRect>& control) const;

  int appliedLayout_ = 0;
  std::vector<bool> appliedFallbacks_;
  bool showingAll_ = false;
  std::vector<std::string> names_;  // of the controls
  // An author's changes are seen at once.
  void ReadAgain();
  void Take(const HudLayouts& read);
  std::filesystem::file_time_type seen_{};
  double nextLook_ = 0;
};

/// For the developers' page: all controls at once, and a button that keeps them where they stand.
void AddLayoutSwitches(Object& panel);

}  // namespace treadline
