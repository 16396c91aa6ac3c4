#include "ui/hud/count_label.h"

#include <algorithm>
#include <string>

namespace treadline {

void CountLabel::Set(int count) {
  if (count == shown_ || !Text) return;
  shown_ = count;
  Text->text.Set(std::to_string(count));
  if (Plate) Plate->SetWidth(std::clamp(Text->text.Preferred().x + padding_, minWidth_, maxWidth_));
}

}  // namespace treadline
