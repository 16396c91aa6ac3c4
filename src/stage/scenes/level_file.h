#pragma once

#include <map>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "components/enums.h"
#include "components/prelude.h"

// A level is a short text over a library of pieces of ground; what "@" can place stands in stage/scenes/items:
//
//   level ardennek 1 mood=morning seed=7     # counted as players count
//   blocks flat*2 rise dip flat
//   @38      tank PKW_2                      # at x, counted from the start pole
//   @+14     cannon CANNON_LIGHT             # so far behind the last one
//   @dip+8   drop REPAIR_BOX                 # in the first dip; @dip.2+8 in the second
//   @end-30  tank PKW_3 korvath aggressive   # before the finish
//   @end-20  sight church-ruin size=1 turned # behind the road
//   @60      show battle lanes=10       # infantry fights there; or a dogfight in the sky

namespace treadline {

/// What to say about a word that nobody knows: it names the nearest one that is known.
std::string NoSuchWord(std::string_view what, std::string_view word, std::span<const std::string_view> known);

/// What is wrong with a text, and where.
struct LevelError : std::runtime_error {
  LevelError(std::string_view file, int line, int column, std::string_view what);
};

struct LevelWord {
  std::string Text;
  int Column = 0;
};

struct LevelItem {
  LevelWord Kind;
  float X = 0;
  std::vector<LevelWord> Words;
  std::map<std::string, LevelWord, std::less<>> Options;  // "amount=10"
  int Line = 0;
  bool Has(std::string_view word) const;
  float Number(std::string_view option, float missing) const;
};

/// Pieces of ground by name: points from their left end, whose heights go on from where the one before ended.
using TerrainBlocks = std::map<std::string, std::vector<Vec2>, std::less<>>;
TerrainBlocks ReadTerrainBlocks(std::string_view file, std::string_view text);

struct LevelPlan {
  static constexpr float Before = 35, After = 45, Step = 0.5f;  // ground beyond the poles
  CampaignTypeEnum Campaign{};
  int Number = 0;  // from 1
  uint32_t Seed = 1;
  std::string Mood = "morning", Ground;
  bool IsLandmark = false;  // harder than its neighbours, and remembered
  int GroundLine = 1;
  float End = 0;                 // where the finish is; the start is at 0
  std::vector<Vec2> Heights;     // every half unit
  std::vector<LevelItem> Items;  // from left to right
  float HeightAt(float x) const;
  /// Degrees, over the length of a tank.
  float SlopeAt(float x) const;
};
LevelPlan ReadLevel(std::string_view file, std::string_view text, const TerrainBlocks& blocks);

}  // namespace treadline
