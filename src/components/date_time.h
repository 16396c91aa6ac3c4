#pragma once

#include <cstdint>

namespace treadline {

enum class DateKind : uint8_t { Unspecified, Utc, Local };

/// A moment as the player's records keep it.
struct DateTime {
  int64_t ticks = 0;  // 100 ns since 1 January of year 1
  DateKind kind = DateKind::Unspecified;

  static constexpr int64_t TicksPerSecond = 10'000'000;
  static constexpr DateTime Utc(int64_t ticks) { return {ticks, DateKind::Utc}; }
  friend bool operator==(const DateTime&, const DateTime&) = default;
};

}  // namespace treadline
