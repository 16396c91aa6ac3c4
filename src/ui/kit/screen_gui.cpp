#include "ui/kit/screen_gui.h"

#include "engine/engine.h"
#include "engine/input.h"
#include "ui/kit/popup.h"

namespace treadline {

void SelectForKeys(const Ref<Selectable>& first) {
  Engine& engine = Engine::Current();
  if (!first || engine.Get<Input>().LastUsed() == Device::Screen) return;
  engine.Get<Ui>().Select(first->Owner().ActiveSelf() ? &first->Owner() : nullptr);
}

void ScreenGUI::OnShow() {
  for (IGUI* child : childGUIs_) child->OnShow(universe);
  PopupGUI::SelectUnderneath(First && !First->Owner().ActiveSelf() && Otherwise ? Otherwise : First);
}

void ScreenGUI::OnHide() {
  for (IGUI* child : childGUIs_) child->OnHide(universe);
}

}  // namespace treadline
