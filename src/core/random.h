#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <vector>

namespace core {

/// The game's dice: one draw per call, repeatable from a seed.
class Random {
 public:
  explicit Random(uint64_t seed = 1) { Seed(seed); }
  void Seed(uint64_t seed);

  /// From `from` up to but without `below`; `from` without a draw when there is no choice.
  int Index(int from, int below);
  /// Both ends included.
  float Range(float from, float to);
  float Unit();
  /// Never for 0, always from 100 on.
  bool Chance(float percentage) { return Range(0, 100) < percentage || percentage >= 100; }
  /// One of a list that isn't empty.
  template <class List>
  const auto& AnyOf(const List& list) {
    return list[static_cast<size_t>(Index(0, static_cast<int>(std::size(list))))];
  }

  /// Plays back given draws (0 to 1) before rolling on.
  void Script(std::vector<double> units);

  /// Smooth noise from 0 to 1, the same everywhere.
  static float Perlin(float x, float y);

 private:
  double Draw();
  uint64_t state_ = 0;
  std::vector<double> script_;
  size_t scriptAt_ = 0;
};

/// Knuth's subtractive generator: the same seed gives the same battle on every machine.
class SeededRandom {
 public:
  explicit SeededRandom(int32_t seed);
  double NextDouble();
  int32_t Next();
  int32_t Next(int32_t from, int32_t below);

 private:
  std::array<int32_t, 56> table_{};
  int at_ = 0, other_ = 21;
};

}  // namespace core
