#pragma once

#include <cstdint>
#include <string_view>

#include "components/enums.h"
#include "components/prelude.h"

namespace treadline {

/// Fills an empty world with all records. From then on it takes no further component of their types.
void CreateRecords(World& world);

/// "REPAIR_BOX"; empty for a record without a name.
std::string_view NameOfRecord(int64_t guid);
/// 0 when no record has this name.
int64_t GuidOfRecord(std::string_view name);
/// The record of a kind of shell.
int64_t GuidOfShell(BulletTypeEnum kind);

}  // namespace treadline
