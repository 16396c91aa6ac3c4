#pragma once

#include <array>
#include <string>
#include <vector>

#include "components/prelude.h"
#include "messages/combat.h"
#include "players/piled_tanks.h"
#include "witness.h"

inline constexpr float Stretch = 25;  // units of road for which damage is summed up

/// Time without anything to do.
struct Rest {
  float seconds = 0, until = 0;  // and the place where it ended
};

/// What is wrong with the longest rest of a level and the next one; empty when the road is full enough. A player in a
/// slower tank than the level is made for has more patience.
std::string Complain(const Rest& longest, const Rest& next, float patience = 1);

/// What one run through a level was like.
struct RunRecord {
  bool isOver = false, isWon = false;
  int stars = 0, shots = 0, hits = 0, kits = 0;
  int boxesTaken = 0, boxesLost = 0;  // of those that lay on the road, as far as the player came
  float seconds = 0, busySeconds = 0;
  std::array<Rest, 3> rests{};  // the longest ones, the longest first
  float damage = 0, maxHP = 0, x = 0;
  std::array<float, 40> damageByStretch{};
  std::array<char, 40> killer{};  // name of its record
  treadline::PiledTanks::Pile pile{};
  Fates fates;
};

/// Notes what happens to the player's tank.
class Diary {
 public:
  explicit Diary(RunRecord& record) : record_(record) {}
  /// After every frame.
  void Write(const treadline::World& level);
  /// When the run is over.
  void Close() { EndRest(); }

 private:
  /// A box that lies on the road, and where it lay last.
  struct Box {
    treadline::Entity entity;
    float x;
  };
  void Watch(const treadline::World& level);
  void CountBoxes();
  void OnHit(const treadline::DamageEvent& hit);
  void EndRest();

  RunRecord& record_;
  treadline::World level_;
  ecs::Subscription hurt_;
  std::vector<Box> boxes_;
  Rest rest_;
};
