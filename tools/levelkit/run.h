#pragma once

#include <array>
#include <cstdint>

#include "names.h"
#include "players/autoplay.h"

inline constexpr float Stretch = 25;  // units of road for which damage is summed up

/// Time without anything to do.
struct Rest {
  float seconds = 0, until = 0;  // and the place where it ended
};

/// What one run through a level was like.
struct RunRecord {
  bool isOver = false, isWon = false;
  int stars = 0, shots = 0, hits = 0, kits = 0;
  float seconds = 0, busySeconds = 0;
  std::array<Rest, 3> rests{};  // the longest ones, the longest first
  float damage = 0, maxHP = 0, x = 0;
  std::array<float, 40> damageByStretch{};
  std::array<char, 40> killer{};  // name of its record
};

/// Plays a level once: the person with what he could have bought and few repair kits, the others with the tank that the
/// level is made for.
RunRecord PlayLevel(const LevelText& level, treadline::Player player, uint64_t seed);
