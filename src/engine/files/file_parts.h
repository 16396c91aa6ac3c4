#pragma once

#include <cstdint>
#include <functional>
#include <vector>

namespace engine {

/// A file of which only the needed parts are read.
struct FileParts {
  size_t size = 0;
  /// Returns fewer bytes at the end of the file, and after an error. Thread-safe.
  std::function<std::vector<uint8_t>(size_t begin, size_t length)> read;

  static FileParts InMemory(std::vector<uint8_t> bytes);
};

}  // namespace engine
