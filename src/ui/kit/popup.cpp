#include "ui/kit/popup.h"

#include "presentation/herp_element.h"
#include "presentation/screen_fade.h"
#include "ui/kit/screen.h"

namespace treadline {

void PopupGUI::Created() {
  if (MainButton) MainButton->clicked.Keep([this] { OnCloseButton(); });
  if (auto* darkness = Owner().FindBelow<DarknessGUI>()) darkness->OnClickAction = [this] { OnCloseButton(); };
}

void PopupGUI::Open() {
  Owner().FindBelow<HerpElement>()->Show();
  if (auto* darkness = Owner().FindBelow<DarknessGUI>()) darkness->Show();
  SelectForKeys(MainButton);
}

void PopupGUI::Close() {
  Owner().FindBelow<HerpElement>()->Hide();
  if (auto* darkness = Owner().FindBelow<DarknessGUI>()) darkness->Hide();
}

}  // namespace treadline
