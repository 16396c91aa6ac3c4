#pragma once

#include <bit>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "toolbox/forward.h"

namespace toolbox {

/// Whole numbers as text, and the bits of those that are sets. Places of bits wrap around at the size of the number.
struct IntExtension {
  static std::string ToStringFast(int number) { return std::to_string(number); }
  /// In place of every "{0}" of the format; "{0:D2}" has at least two digits.
  static std::string ToStringFast(int number, std::string_view format);
  /// With the minus.
  static int GetLength(int number);
  static int GetLengthPositive(int number) { return GetLength(number); }
  /// Writes the digits from a place on and returns the place behind them; throws when they do not fit.
  static size_t Fill(int number, std::span<char> table, size_t index);
  static size_t FillPositive(int number, std::span<char> table, size_t index) { return Fill(number, table, index); }
  /// 0 for anything but a whole number that fits.
  static int ToInt32(std::string_view text);
  static std::vector<int> ToIntArray(std::span<const uint16_t> numbers) { return {numbers.begin(), numbers.end()}; }

  template <class T>
  static constexpr T AddBit(T flags, int bit) {
    return static_cast<T>(flags | BitAt<T>(bit));
  }
  template <class T>
  static constexpr T RemoveBit(T flags, int bit) {
    return static_cast<T>(flags & ~BitAt<T>(bit));
  }
  template <class T>
  static constexpr bool HasBit(T flags, int bit) {
    return (flags & BitAt<T>(bit)) != 0;
  }
  template <class T>
  static constexpr T AddFlag(T flags, T flag) {
    return flags | flag;
  }
  template <class T>
  static constexpr T RemoveFlag(T flags, T flag) {
    return flags & ~flag;
  }
  /// Any bit of the flag will do.
  template <class T>
  static constexpr bool HasFlag(T flags, T flag) {
    return (flags & flag) != 0;
  }
  /// The place of one of the bits that are set, -1 of none.
  template <class T>
  static int RandomBit(Random& dice, T bits);

  /// Goes on by a step; from max on it starts again at `first`.
  static int IncrementCeil(int i, int max, int step, int first);

 private:
  template <class T>
  static constexpr T BitAt(int bit) {
    using Bits = std::make_unsigned_t<T>;
    return static_cast<T>(Bits{1} << (static_cast<unsigned>(bit) % (8 * sizeof(T))));
  }
};
using LongExtension = IntExtension;

struct FloatExtension {
  static std::string ToStringFast(double number, int maxDecimals = 3) { return DecimalText(number, maxDecimals); }
  /// What stands behind a whole number: .25 for 25.
  static std::string ToDecimalStringFast(int number) { return "." + std::to_string(number); }
  static size_t Fill(double number, std::span<char> table, size_t index, int maxDecimals = 3);
};

/// Amounts as players read them: 12,500.
struct FormatExtension {
  /// Nothing for 0.
  static std::string ToFormattedString(double amount, char separator = ',');
  static std::string ToCoinFormattedString(double amount, char separator = ',');
  static std::string ToCurrencyFormattedString(double amount, std::string_view currency = "$");
  static std::string ToFixedDecimal(double amount, int decimals);
};

template <class T>
int IntExtension::RandomBit(Random& dice, T bits) {
  auto left = static_cast<std::make_unsigned_t<T>>(bits);
  if (left == 0) return -1;
  const int drawn = dice.Index(0, static_cast<int>(8 * sizeof(T)));
  for (int skip = (drawn > 0 ? drawn - 1 : 0) % std::popcount(left); skip > 0; --skip) left &= left - 1;
  return std::countr_zero(left);
}

}  // namespace toolbox
