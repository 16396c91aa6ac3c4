#pragma once

#include "engine/engine.h"
#include "ui/kit/popup.h"

namespace treadline {

/// Good news that come a moment after everything else that is told, not over it.
class WaitingPopup : public PopupGUI {
 public:
  void OnFrame() override {
    PopupGUI::OnFrame();
    if (untilOpen_ <= 0) return;
    untilOpen_ = IsAnyOpen() ? Pause : untilOpen_ - Engine::Current().Now().unscaledDelta;
    if (untilOpen_ <= 0) Open(FirstSight::Unexpected);
  }

 protected:
  void OpenLater() { untilOpen_ = Pause; }

 private:
  static constexpr float Pause = 0.25f;
  float untilOpen_ = 0;  // seconds without another popup; 0 while there are no news
};

}  // namespace treadline
