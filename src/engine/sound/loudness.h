#pragma once

#include <array>
#include <vector>

namespace engine {

/// Takes away what is not to be measured; its parts run one after the other.
class WeighingFilter {
 public:
  /// Weighs tones as ears do, after ITU-R BS.1770.
  static WeighingFilter AsHeard(double rate);
  /// What the loudspeaker of a phone leaves of it: nothing below 350 Hz.
  static WeighingFilter OnAPhone(double rate);
  /// Where words are told apart: 1000 to 4000 Hz.
  static WeighingFilter OfWords(double rate);
  double operator()(double sample);

 private:
  struct Part {
    double b0, b1, b2, a1, a2, z1 = 0, z2 = 0;
  };
  static Part Pass(double rate, double frequency, double q, bool high);
  static Part Shelf(double rate);
  std::vector<Part> parts_;
};

/// How loud something is, in LUFS after ITU-R BS.1770.
class Loudness {
 public:
  static constexpr double Silence = -70;
  /// So many seconds at this power: the mean of the squares of all samples, summed over both ears.
  void Add(double power, double seconds);
  /// Over the time in which it is heard.
  double WhileHeard() const;
  /// Of the loudest 0.4 seconds.
  double Loudest() const;
  double SecondsHeard() const;

 private:
  std::vector<double> Blocks() const;
  std::vector<double> tenths_;  // power of each tenth of a second
  double sum_ = 0, seconds_ = 0;
};

}  // namespace engine
