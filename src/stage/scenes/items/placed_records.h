#pragma once

#include <cstdint>

#include "stage/scenes/level_file.h"

namespace treadline {

/// The GUID of the record that an item names in short: "PKW_2 elite" in Ardennek is GERMAN_PKW_2_ELITE. 0 for none.
int64_t GuidOfItem(const LevelPlan& plan, const LevelItem& item);

}  // namespace treadline
