#pragma once

#include "ui/kit/popup.h"

namespace treadline {

/// Covers the screen from the request for a rewarded video until its result is known. The player can't close it.
class ConnectingToStoreGUI final : public PopupGUI {
 public:
  static void Build(Object& canvas);
  void OnUniverseInitializationCompleted(Universe& universe) override;

 private:
  ecs::Subscription videoRequested_, videoEnded_;
};

}  // namespace treadline
