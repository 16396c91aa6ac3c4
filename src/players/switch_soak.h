#pragma once

#include <string>
#include <vector>

#include "components/prelude.h"

namespace treadline {

/// Goes where players go, again and again, and looks whether anything piles up: menu, map, garage, level, credits.
class SwitchSoak {
 public:
  SwitchSoak(Universe& worlds, int count) : worlds_(worlds), count_(count) {}
  /// After every frame, until it is over.
  void Watch(bool isLoadingScene);
  bool IsOver() const { return static_cast<int>(milliseconds_.size()) == count_; }
  /// What it cost and what was left behind.
  std::string ToString() const;
  bool HasFailed() const;

 private:
  /// What is there while the menu is open.
  struct Census {
    int64_t memory = 0;  // bytes
    int subscriptions = 0, entities = 0, assets = 0, scenes = 0;
  };
  Census Count() const;
  bool HasArrived() const;
  void GoOn();

  Universe& worlds_;
  int count_, begun_ = 0, stayed_ = 0;  // changes; frames at this stop
  double lastFrame_ = 0, spent_ = 0;
  std::vector<double> milliseconds_;  // of each change, without its waits and fades
  std::vector<Census> inMenu_;
};

}  // namespace treadline
