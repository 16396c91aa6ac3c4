#include "ui/kit/popup.h"

#include "engine/engine.h"
#include "engine/input.h"
#include "presentation/herp_element.h"
#include "presentation/screen_fade.h"
#include "ui/kit/screen.h"

namespace treadline {

void PopupGUI::Created() {
  if (MainButton) MainButton->clicked.Keep([this] { OnCloseButton(); });
  if (auto* darkness = Owner().FindBelow<DarknessGUI>()) darkness->OnClickAction = [this] { OnCloseButton(); };
}

void PopupGUI::OnFrame() {
  if (isOpen_ && Engine::Current().Get<Input>().TakeBack()) OnCloseButton();
}

void PopupGUI::Open() {
  Object* chosen = Engine::Current().Get<Ui>().Selected();
  if (!chosen || !chosen->IsBelow(Owner())) chosenBefore_ = Ref<Object>(chosen);
  isOpen_ = true;
  Owner().FindBelow<HerpElement>()->Show();
  if (auto* darkness = Owner().FindBelow<DarknessGUI>()) darkness->Show();
  SelectForKeys(MainButton);
}

void PopupGUI::Close() {
  isOpen_ = false;
  Owner().FindBelow<HerpElement>()->Hide();
  if (auto* darkness = Owner().FindBelow<DarknessGUI>()) darkness->Hide();
  Ui& ui = Engine::Current().Get<Ui>();
  if (ui.Selected() && ui.Selected()->IsBelow(Owner())) ui.Select(chosenBefore_.Get());
}

}  // namespace treadline
