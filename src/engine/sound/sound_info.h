#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>

namespace engine {

/// The properties of a sound file.
struct SoundInfo {
  int channels = 0, rate = 0;
  int64_t frames = 0;
  bool isVorbis = false;
  std::string comment;
};

/// Returns nullopt if the file is damaged.
std::optional<SoundInfo> ReadSoundInfo(std::span<const uint8_t> file);

}  // namespace engine
