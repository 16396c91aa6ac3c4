#pragma once

#include <string>
#include <vector>

#include "app/app_controller.h"

namespace treadline {

/// Goes from the menu to a level and back, again and again, and looks whether anything piles up.
class SwitchSoak {
 public:
  SwitchSoak(AppController& controller, int count) : controller_(controller), count_(count) {}
  /// After every frame, until it is over.
  void Watch();
  bool IsOver() const { return static_cast<int>(milliseconds_.size()) == count_; }
  /// What it cost and what was left behind.
  std::string ToString() const;
  bool HasFailed() const;

 private:
  /// What is there after a visit to the menu.
  struct Census {
    int64_t memory = 0;  // bytes
    int subscriptions = 0, entities = 0, assets = 0, scenes = 0;
  };
  Census Count() const;
  void GoOn();

  Ref<AppController> controller_;
  int count_, begun_ = 0;
  double lastFrame_ = 0, spent_ = 0;
  std::vector<double> milliseconds_;  // of each change, without its waits and fades
  std::vector<Census> afterMenu_;
};

}  // namespace treadline
