#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace treadline {

enum class DateKind : uint8_t { Unspecified, Utc, Local };

/// A moment as the player's records keep it.
struct DateTime {
  int64_t ticks = 0;  // 100 ns since 1 January of year 1
  DateKind kind = DateKind::Unspecified;

  static constexpr int64_t TicksPerSecond = 10'000'000;
  static constexpr DateTime Utc(int64_t ticks) { return {ticks, DateKind::Utc}; }
  friend bool operator==(const DateTime&, const DateTime&) = default;

  /// 2024-03-01T18:04:11.5270000Z; with the offset of this device's clock when the time is a local one.
  std::string ToString() const;
  /// Also takes a year, a month or a day alone. A time with an offset becomes local time.
  static std::optional<DateTime> Parse(std::string_view text);
};

}  // namespace treadline
