#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "components/prelude.h"

namespace treadline {

/// Turns the text of a save into records.
class SaveFileDeserializer {
 public:
  /// All of them or, when one can't be read, none.
  static bool TryDeserialize(World world, std::span<const uint8_t> bytes);
  /// Every record can be read, and one of them is the player's own.
  static bool IsComplete(std::span<const uint8_t> bytes);
};

/// All records of a player's world, one after the other.
std::string SaveText(const World& playerWorld);

}  // namespace treadline
