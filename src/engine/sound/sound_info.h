#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "engine/files/file_parts.h"

namespace engine {

/// The properties of a sound file.
struct SoundInfo {
  int channels = 0, rate = 0;
  int64_t frames = 0;
  bool isVorbis = false;
  std::string comment;
};

/// Returns nullopt if the file is damaged.
std::optional<SoundInfo> ReadSoundInfo(const FileParts& file);

}  // namespace engine
