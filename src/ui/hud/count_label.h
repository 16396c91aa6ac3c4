#pragma once

#include "components/prelude.h"
#include "engine/text.h"

namespace treadline {

/// A number on a plate whose width adapts to the number. Setting the same number again costs nothing.
class CountLabel {
 public:
  explicit CountLabel(float padding = 40, float minWidth = 90, float maxWidth = 160)
      : padding_(padding), minWidth_(minWidth), maxWidth_(maxWidth) {}
  Ref<Label> Text;
  Ref<UiRect> Plate;  // may be absent
  int LowBelow = 0;   // a smaller number is red
  void Set(int count);

 private:
  float padding_, minWidth_, maxWidth_;
  int shown_ = -1;
};

}  // namespace treadline
