#pragma once

#include "engine/engine.h"
#include "engine/ui.h"

namespace treadline {

struct EventSystemUtility {
  /// Whether a finger, or the pressed mouse, means the interface and not the game behind it.
  static bool IsPointerUnderGUI() { return engine::Engine::Current().Get<engine::Ui>().PointerOverUi(); }
};

}  // namespace treadline
