#pragma once

#include <string>
#include <vector>

#include "names.h"

/// How hard a level is and what it pays, as far as its text tells.
struct LevelLoad {
  /// Hit points x damage / reload time x share of hits, over the power that the level asks for: of all its tanks, guns
  /// and attackers of friends.
  float load = 0;
  float heaviest = 0;  // of one enemy
  std::string heaviestName;
  int silver = 0;
  bool hasMore = false;  // what the figure doesn't hold: planes, shells from afar, soldiers, mines
};
LevelLoad LoadOf(const LevelText& level, const treadline::LevelPlan& plan);

inline constexpr int ChapterLength = 10;  // levels

/// The limits of a level's load, and of the silver that levels around it hold in the mean.
struct LoadLimits {
  float lowest = 0, highest = 0, highestOfOne = 0;
  int fewestSilver = 0, mostSilver = 0;
};
LoadLimits LimitsOf(const LevelText& level, const treadline::LevelPlan& plan);

/// The damage that still gives three and two stars, by the table of the campaign or by the level's own text.
treadline::LevelPlan::StarLimits StarLimitsOf(const LevelText& level, const treadline::LevelPlan& plan);

/// What is wrong with a level's load.
std::vector<treadline::LevelError> CheckLoad(const LevelText& level, const treadline::LevelPlan& plan);
