#pragma once

#include <span>

namespace treadline {

/// What a level asks of the tank, and how much damage still earns three and two stars with that many hit points. Stars
/// in a level's own text overrule these; tools/levels check tells which hold.
struct LevelRow {
  int requiredPower, threeStarMaxDamage, twoStarMaxDamage, referenceMaxHP;
};

/// A row for each level of a campaign.
struct LevelTable {
  static const std::span<const LevelRow> Ardennek, RussianWinter, Desert, RussianSummer, Pacific;
};

}  // namespace treadline
