#pragma once

#include <charconv>
#include <optional>
#include <string_view>

namespace core {

/// Nothing unless the whole text is one number that fits.
template <class Number>
std::optional<Number> ParseNumber(std::string_view text) {
  Number number{};
  const char* const end = text.data() + text.size();
  const auto [stop, problem] = std::from_chars(text.data(), end, number);
  return problem == std::errc() && stop == end ? std::optional(number) : std::nullopt;
}

}  // namespace core
