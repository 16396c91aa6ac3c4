#include "core/numbers.h"

#include <fmt/format.h>

#include <algorithm>

namespace core {

std::string DecimalText(double number, int maxDecimals) {
  // Ties are those of the written decimals, not of their nearest binary fraction.
  const double shift = std::pow(10.0, maxDecimals);
  std::string text = fmt::format("{:.{}f}", std::nearbyint(number * shift) / shift, std::max(maxDecimals, 0));
  if (text.find('.') == std::string::npos) return text;
  text.erase(text.find_last_not_of('0') + 1);
  if (text.back() == '.') text.pop_back();
  return text;
}

}  // namespace core
