#pragma once

#include "ui/hud/result_gui.h"

namespace treadline {

/// The tank is lost. What the run was worth counts all the same.
class DefeatGUI final : public ResultGUI {
 public:
  /// Seconds in which one sees the tank burn.
  float Delay = 1.8f;
  static void Build(Object& canvas);
  void OnCreate(Universe& worlds) override;

 private:
  Task<> Present();
  ecs::Subscription died_;
};

}  // namespace treadline
