#pragma once

#include <filesystem>
#include <span>
#include <vector>

#include "app/autoplay.h"
#include "names.h"

struct PlayWishes {
  std::vector<treadline::Player> hands;
  int seeds = 8, jobs = 1;
  std::filesystem::path curve;  // a drawing of the campaign, if there is a name for it
};

/// Plays levels with each hand and prints a table of what they were like; for a few levels also where each hand was
/// hurt and by what. The exit code tells whether all keep the limits.
int PlayLevels(std::span<const LevelText> levels, const PlayWishes& wishes);
