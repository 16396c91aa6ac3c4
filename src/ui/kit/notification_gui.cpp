#include "ui/kit/notification_gui.h"

#include <utility>

namespace treadline {

void NotificationGUI::Show(std::function<void()> onHidden) {
  onHidden_ = std::move(onHidden);
  Open();
}

void NotificationGUI::OnCloseButton() {
  Close();
  if (const auto then = std::exchange(onHidden_, {})) then();
}

}  // namespace treadline
