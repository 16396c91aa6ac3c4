#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "components/date_time.h"

namespace treadline {

/// 2024-03-01T18:04:11.5270000Z; with the offset of this device's clock when the time is a local one.
std::string DateText(const DateTime& date);

/// Also takes a year, a month or a day alone. A time with an offset becomes local time.
std::optional<DateTime> ParseDate(std::string_view text);

}  // namespace treadline
