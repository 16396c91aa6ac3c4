#pragma once

#include <span>
#include <string>
#include <vector>

#include "diary.h"
#include "findings.h"
#include "names.h"
#include "players/autoplay.h"
#include "run.h"

/// What of a level didn't do what it is there for in these runs, and why, one line each: what is wrong even once, and
/// unless that is all that is asked for, what it never did.
std::vector<std::string> BrokenPromises(const treadline::LevelPlan& plan, std::span<const RunRecord> runs,
                                        bool onlyFaults = false);

struct PromiseWishes {
  std::vector<treadline::Player> hands;  // a person means two: the good and the middling one
  Seeds seeds{4};
  int jobs = 1;
};

/// Plays levels and tells what in them broke its promise.
Findings TellPromises(std::span<const LevelText> levels, const PromiseWishes& wishes);
