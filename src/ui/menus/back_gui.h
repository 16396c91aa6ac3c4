#pragma once

#include "components/widgets.h"
#include "ui/kit/popup.h"

namespace treadline {

/// Asks whether to quit the game. Opened by the back key if nothing else handles it.
class AndroidBackGUI final : public PopupGUI, public IBackDialog {
 public:
  Ref<Button> QuitButton;
  static void Build(Object& root);
  void Created() override;
  void Show() override { Open(); }
};

}  // namespace treadline
