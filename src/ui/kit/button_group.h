#pragma once

#include <vector>

#include "components/prelude.h"
#include "core/looping_index.h"
#include "engine/ui.h"

namespace treadline {

/// The buttons below it stand in a ring for the left and right keys, and while they are seen one of them is chosen.
class ButtonGroup final : public Component {
 public:
  int DefaultSelection = 0;
  /// Off, it lets its buttons alone.
  bool EnableTouchDevice = true;

  void Enabled() override;
  void OnFrame() override;
  /// Notes which of them is chosen.
  void Select(const Object& chosen);
  /// Chooses the same one again.
  void Refresh();
  /// The same for the group in which a button was chosen last.
  static void SetActiveLast();

 private:
  static inline Ref<ButtonGroup> lastInstance_;
  std::vector<Ref<Button>> buttons_;
  core::LoopingIndex currentSelection_{0};
};

}  // namespace treadline
