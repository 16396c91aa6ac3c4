#pragma once

#include "components/prelude.h"
#include "engine/ui.h"

namespace treadline {

/// Makes the button beside it repeat while it is held, faster and faster. A key or a quick tap counts once.
class LongPressButton final : public Component {
 public:
  Signal<> OnPress;
  void Created() override;
  void Disabled() override { isHeld_ = false; }
  void OnFrame() override;

 private:
  Ref<Button> button_;
  bool isHeld_ = false;
  int wait_ = 0;    // milliseconds to the next press but one
  float left_ = 0;  // seconds to the next one
};

}  // namespace treadline
