#include "ui/kit/screen.h"

#include "engine/engine.h"
#include "engine/input.h"

namespace treadline {

void ScreenGUI::OnShow() {
  for (IGUI* child : childGUIs_) child->OnShow(universe);
  const bool usesFingers = Engine::Current().Get<Input>().LastUsed() == Device::Screen;
  if (First && !usesFingers) Engine::Current().Get<Ui>().Select(&First->Owner());
}

void ScreenGUI::OnHide() {
  for (IGUI* child : childGUIs_) child->OnHide(universe);
}

}  // namespace treadline
