#include "ui/kit/notification_gui.h"

#include "engine/input.h"

namespace treadline {

void NotificationGUI::Show(std::function<void()> onHidden) {
  onHidden_ = std::move(onHidden);
  IsShown = true;
  Herp->Show();
  if (Engine::Current().Get<Input>().LastUsed() != Device::Screen)
    Engine::Current().Get<Ui>().Select(&CloseButton->Owner());
}

void NotificationGUI::Hide() {
  IsShown = false;
  Herp->Hide();
  if (const auto then = std::exchange(onHidden_, {})) then();
}

}  // namespace treadline
