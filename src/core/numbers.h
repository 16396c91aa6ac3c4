#pragma once

#include <cmath>
#include <cstdint>
#include <limits>
#include <string>

namespace core {

/// Nearest whole number with ties to even; too large ones stop at the ends of int, NaN gives 0.
inline int ToIntSaturating(double value) {
  if (std::isnan(value)) return 0;
  const double rounded = std::nearbyint(value);
  if (rounded >= std::numeric_limits<int>::max()) return std::numeric_limits<int>::max();
  if (rounded <= std::numeric_limits<int>::min()) return std::numeric_limits<int>::min();
  return static_cast<int>(rounded);
}

/// No more decimals than needed; ties go to the even digit.
std::string DecimalText(double number, int maxDecimals = 3);

/// "12,345" of a written number.
std::string GroupThousands(std::string number, char separator);
/// A whole amount, as the player reads it.
std::string AmountText(double amount, char separator = ',');

}  // namespace core
