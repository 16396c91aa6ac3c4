#pragma once

#include "components/widgets.h"
#include "ui/kit/popup.h"

namespace treadline {

/// What the back key opens where it leads nowhere else: the way out of the game.
class AndroidBackGUI final : public PopupGUI, public IBackDialog {
 public:
  Ref<Button> QuitButton;
  static void Build(Object& root);
  void Created() override;
  void Show() override { Open(); }
};

}  // namespace treadline
