#include "ui/hud/count_label.h"

#include <algorithm>
#include <string>

namespace treadline {

void CountLabel::Set(int count) {
  if (count == shown_ || !Text) return;
  shown_ = count;
  Text->text.Set(std::to_string(count));
  constexpr Color Low{1, .42f, .32f, 1};
  Text->color = count < LowBelow ? Low : Color{};
  if (Plate) Plate->SetWidth(std::clamp(Text->text.Preferred().x + padding_, minWidth_, maxWidth_));
}

}  // namespace treadline
