#include "ui/kit/popup.h"

#include "engine/engine.h"
#include "engine/input.h"
#include "presentation/herp_element.h"
#include "presentation/screen_fade.h"

namespace treadline {

void PopupGUI::Created() {
  if (MainButton) MainButton->clicked.Keep([this] { OnCloseButton(); });
  if (auto* darkness = Owner().FindBelow<DarknessGUI>()) darkness->OnClickAction = [this] { OnCloseButton(); };
}

void PopupGUI::Open() {
  Owner().FindBelow<HerpElement>()->Show();
  if (auto* darkness = Owner().FindBelow<DarknessGUI>()) darkness->Show();
  if (MainButton && Engine::Current().Get<Input>().LastUsed() != Device::Screen)
    Engine::Current().Get<Ui>().Select(&MainButton->Owner());
}

void PopupGUI::Close() {
  Owner().FindBelow<HerpElement>()->Hide();
  if (auto* darkness = Owner().FindBelow<DarknessGUI>()) darkness->Hide();
}

}  // namespace treadline
