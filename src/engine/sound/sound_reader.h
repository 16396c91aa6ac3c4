#pragma once

#include <sndfile.h>

#include <cstdint>
#include <span>

namespace engine {

/// An encoded sound in memory, read as if it were a file.
struct SoundReader {
  std::span<const uint8_t> bytes;
  sf_count_t at = 0;
  SF_INFO info{};
  SNDFILE* file = nullptr;

  explicit SoundReader(std::span<const uint8_t> data);
  SoundReader(const SoundReader&) = delete;
  SoundReader& operator=(const SoundReader&) = delete;
  ~SoundReader() {
    if (file) sf_close(file);
  }
  /// Fills whole frames. What goes beyond full scale is held there: compressed sounds come back with taller peaks.
  sf_count_t Read(int16_t* to, sf_count_t frames);
};

}  // namespace engine
