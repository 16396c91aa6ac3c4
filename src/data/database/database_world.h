#pragma once

#include <cstdint>
#include <string>

#include "components/prelude.h"
#include "core/enum_names.h"
#include "ecs/system.h"

namespace treadline {

/// Stands on one entity of the database world while it is built.
struct LoadDatabaseComponent {};

/// How the records come into being.
enum class DatabaseSettingEnum : int32_t { Fast, Baked };
ENUM_NAMES(DatabaseSettingEnum, Fast, Baked)

/// The game's balance: a good thousand records that never go away. Units, shells and sounds are made by copying them.
class DatabaseWorld {
 public:
  /// Builds the world; does nothing when it exists already.
  static void Initialize();
  static const World& GetWorld();

  /// They are part of the program.
  static constexpr DatabaseSettingEnum Setting() { return DatabaseSettingEnum::Baked; }

  /// The record with this number, as in GUIDConstants; `Entity::Dummy` when there is none.
  static Entity GetEntityByGUID(int64_t guid);

  /// All records, one per line: number, name, then its components with their values.
  static std::string Dump();
};

/// A database world of one's own, for tests and tools.
World CreateDatabaseWorld();

}  // namespace treadline
