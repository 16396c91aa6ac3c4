#pragma once

#include "ui/kit/popup.h"

namespace treadline {

/// Lies over everything from the wish for a video until its answer is there. There is no other way out.
class ConnectingToStoreGUI final : public PopupGUI {
 public:
  static void Build(Object& canvas);
  void OnUniverseInitializationCompleted(Universe& universe) override;

 private:
  ecs::Subscription asked_, answered_;
};

}  // namespace treadline
