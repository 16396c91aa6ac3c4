#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <span>
#include <string>

#include "core/ease.h"
#include "toolbox/forward.h"

namespace toolbox {

/// Clamps, blends and eases.
struct MathHelper {
  /// The largest, 0 of none.
  static int64_t Max(std::span<const int64_t> values) {
    return values.empty() ? 0 : *std::max_element(values.begin(), values.end());
  }
  /// Equal when written with so many decimals.
  static bool ApproximatelyScale(float a, float b, int precision);
  /// Ties go to the even digit.
  static float RoundToPrecision(float a, int precision);

  static bool Between(float value, float min, float max) { return min <= value && value <= max; }
  /// The upper end is outside.
  static bool Between(int value, int min, int max) { return min <= value && value < max; }
  /// The upper end counts first when the ends are the wrong way round.
  static int MinMax(int value, int min, int max) { return value > max ? max : std::max(value, min); }
  static float MinMax(float value, float min, float max) { return value > max ? max : value < min ? min : value; }
  /// Never negative for a positive n; k itself when n is 0.
  static int Modulo(int k, int n);

  /// How far a value is on the way from min to max.
  static float Percentage(float value, float min, float max) { return (value - min) / (max - min); }
  static float Percentage(int64_t value, int64_t min, int64_t max) {
    return static_cast<float>(value - min) / static_cast<float>(max - min);
  }

  static float Herp(float value, float amplitude) { return core::Herp(0, 1, value, amplitude); }
  static float Herp(float start, float end, float value, float amplitude) {
    return core::Herp(start, end, value, amplitude);
  }
  /// Bounces past the end and settles.
  static float Berp(float start, float end, float value);

  /// Adds, and stops at the ends. True when it did; `rest` is then what was too much.
  static bool RestClampAdd(float min, float max, float& value, float& rest, float add);
  static int Pow2N(int exponent) { return static_cast<int>(1u << (exponent & 31)); }
  /// Wraps around like every product of whole numbers here.
  static int Pow(int base, int exponent);

  /// Looks up a table whose entries are spread evenly from 0 to 1.
  static float Lerp(std::span<const float> table, float t);
  static float LerpWithoutClamp(float from, float to, float t) { return from + (to - from) * t; }
  static int LerpUnClamped(int from, int to, float t);
  static int64_t LerpUnClamped(int64_t from, int64_t to, float t);
  static int Lerp(int from, int to, float t) { return LerpUnClamped(from, to, std::clamp(t, 0.0f, 1.0f)); }
  static int64_t Lerp(int64_t from, int64_t to, float t) { return LerpUnClamped(from, to, std::clamp(t, 0.0f, 1.0f)); }
};

struct ArithmeticProgression {
  static float Sum(float first, float last, int n) { return (first + last) * static_cast<float>(n) * 0.5f; }
  /// How many terms stay below a sum when each is taken as the mean of the first and the last.
  static int ApproximateNFromSum(float first, float last, float sum, int startN);
  /// What each term has more than the one before it.
  static float CalculateRate(int n, float first, float sum) {
    const auto steps = static_cast<float>(n - 1);
    return 2 * sum / (static_cast<float>(n) * steps) - 2 * first / steps;
  }
};

}  // namespace toolbox
