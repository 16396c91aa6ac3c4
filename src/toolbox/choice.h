#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "core/enum_names.h"
#include "toolbox/forward.h"

namespace toolbox {

/// Chances, coins and ranges with gaps.
struct RandomExtension {
  static bool Percentage(Random& dice, float percentage) { return dice.Chance(percentage); }
  static bool Boolean(Random& dice) { return dice.Unit() > 0.5f; }
  static int Sign(Random& dice) { return Boolean(dice) ? 1 : -1; }
  /// From one of two ranges, each as likely as the other; 0 when both are the wrong way round.
  static float Union(Random& dice, float min, float minCeil, float maxFloor, float max);
  /// From min up to but without max, and not this one: as likely below it as above it.
  static int Exclude(Random& dice, int min, int max, int excluded);
  /// None when all are excluded.
  static std::optional<int> Exclude(Random& dice, int min, int max, std::span<const int> excluded);
};

/// Hands out so many numbers, each once, before any comes again.
class AntiRepeatRandom {
 public:
  AntiRepeatRandom(int count, int offset);
  int Next(Random& dice);

 private:
  std::vector<int> values_;
  size_t index_ = 0;
};

/// Picks options as often as they are heavy, unless `skip` refuses them.
class WeightRandom {
 public:
  using Skip = std::function<bool(int candidate, int last)>;
  explicit WeightRandom(std::vector<int> weights);
  /// None when there is nothing to choose, or every option is refused. The only option is never refused.
  std::optional<int> Next(Random& dice, const Skip& skip);

 private:
  std::vector<int> weights_;
  int last_ = -1;
};

struct EnumExtension {
  /// Any of the names that ENUM_NAMES tells.
  template <class T>
  static T RandomEnum(Random& dice) {
    constexpr EnumNames names = NamesOf(T{});
    int count = 0;
    names.Any([&](std::string_view, int32_t) { return ++count, false; });
    return static_cast<T>(names.valueAt(static_cast<size_t>(dice.Index(0, count))));
  }
  /// True for a bit that is missing.
  template <class T>
  static constexpr bool MatchesFlag(T state, T checked) {
    return (Bits(checked) & ~Bits(state)) != 0;
  }
  template <class T>
  static constexpr bool ContainsFlag(T state, T checked) {
    return (Bits(checked) & Bits(state)) != 0;
  }

 private:
  template <class T>
  static constexpr uint64_t Bits(T value) {
    return static_cast<uint64_t>(value);
  }
};

}  // namespace toolbox
