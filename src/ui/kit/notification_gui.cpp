#include "ui/kit/notification_gui.h"

#include "engine/engine.h"
#include "engine/input.h"
#include "ui/kit/screen.h"

namespace treadline {

void NotificationGUI::Show(std::function<void()> onHidden) {
  onHidden_ = std::move(onHidden);
  IsShown = true;
  Herp->Show();
  SelectForKeys(CloseButton);
}

void NotificationGUI::OnFrame() {
  if (IsShown && Engine::Current().Get<Input>().TakeBack()) Hide();
}

void NotificationGUI::Hide() {
  IsShown = false;
  Herp->Hide();
  if (const auto then = std::exchange(onHidden_, {})) then();
}

}  // namespace treadline
