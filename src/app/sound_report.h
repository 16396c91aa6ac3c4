#pragma once

#include <array>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "engine/audio.h"
#include "engine/sound/loudness.h"

namespace treadline {

/// Writes what would be heard into a file, and tells how loud it is: as a whole, by groups and by clips.
class SoundReport {
 public:
  /// Begins before the first frame. False if the file can't be written.
  bool Open(const std::filesystem::path& wave);
  /// After every frame.
  void Listen();
  /// Completes the file.
  std::string Finish();
  bool IsWritten() const { return file_.good(); }

 private:
  enum Ear : uint8_t { Whole, Phone, Words, Ears };
  /// Power of each hundredth of a second, for each ear.
  using Powers = std::vector<std::array<float, Ears>>;
  struct Line {
    std::set<int64_t> starts;
    std::array<double, Ears> now{};
    engine::Loudness whole, phone;
  };
  const Powers& PowersOf(engine::SoundClip&, size_t take, float pitch);
  void Reckon(double seconds);
  void CompareWords(double seconds);

  std::ofstream file_;
  uint32_t frames_ = 0;
  std::array<engine::WeighingFilter, 4> filters_;  // left and right, as heard and on a phone
  Line all_;
  std::map<std::string, Line> groups_, clips_;
  std::map<std::pair<std::string, int>, Powers> powers_;
  double spoken_ = 0, beside_ = 0;  // power between 1 and 4 kHz
  double spokenFor_ = 0, clearFor_ = 0;
};

}  // namespace treadline
