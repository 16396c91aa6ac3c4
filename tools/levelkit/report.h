#pragma once

#include <filesystem>
#include <span>
#include <vector>

#include "findings.h"
#include "names.h"
#include "players/autoplay.h"
#include "run.h"

struct PlayWishes {
  std::vector<treadline::Player> hands;
  Seeds seeds{8};
  int jobs = 1;
  std::filesystem::path curve{};  // a drawing of the campaign, if there is a name for it
};

/// Plays levels with each hand and tells what they were like, campaign by campaign; of a few levels also where each
/// hand was hurt and by what.
Findings PlayLevels(std::span<const LevelText> levels, const PlayWishes& wishes);
