#pragma once

#include <cstdint>
#include <string_view>

#include "components/enums.h"
#include "components/prelude.h"

namespace treadline {

/// Fills an empty world with all records. These are fixed: from then on, adding one of their saved components, except
/// for flags, to another entity of the world throws.
void CreateRecords(World& world);

/// The name of a record, such as "REPAIR_BOX"; empty if it has none.
std::string_view NameOfRecord(int64_t guid);
/// The GUID of the record with this name; 0 if there is none.
int64_t GuidOfRecord(std::string_view name);
/// The GUID of the record of this kind of shell.
int64_t GuidOfShell(BulletTypeEnum kind);

}  // namespace treadline
