#pragma once

#include <functional>
#include <set>
#include <string>
#include <vector>

#include "components/prelude.h"
#include "players/screen_hand.h"

namespace treadline {

/// Minds what a person would mind, and says it once for each place.
class Critic {
 public:
  explicit Critic(std::function<void(const std::string&)> complain) : complain_(std::move(complain)) {}
  /// After every frame of a fight.
  void Watch(const World& level);
  /// Keys that steer from button to button have a place that is seen. True while that is awaited.
  bool Misses(const std::vector<SeenButton>& seen, float seconds);
  /// At the end of each run.
  void Count(bool isWon);

 private:
  void OnShot(Entity shooter);
  void WatchLaunchers(float seconds);
  void WatchTank(float seconds);
  void Mind(const std::string& what, const std::string& more = {});

  std::function<void(const std::string&)> complain_;
  std::set<std::string> said_;
  World level_;
  ecs::Subscription shots_;
  struct Launcher {
    Entity entity;
    float seconds = 0;  // for which his mark has been there since he came or fired
  };
  std::vector<Launcher> launchers_;
  float x_ = 0, heldSeconds_ = 0, leansSeconds_ = 0, leansAt_ = 0, lostSeconds_ = 0;
  int tries_ = 0;
  std::vector<int> triesBefore_;
};

}  // namespace treadline
