#include "ui/kit/back_gui.h"

#include "engine/app.h"
#include "engine/engine.h"

namespace treadline {

void AndroidBackGUI::Created() {
  PopupGUI::Created();
  QuitButton->clicked.Keep([] { Engine::Current().Get<App>().RequestQuit(); });
}

}  // namespace treadline
