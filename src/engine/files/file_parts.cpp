#include "engine/files/file_parts.h"

#include <algorithm>
#include <memory>
#include <span>
#include <utility>

namespace engine {

FileParts FileParts::InMemory(std::vector<uint8_t> bytes) {
  const auto file = std::make_shared<const std::vector<uint8_t>>(std::move(bytes));
  return {file->size(), [file](size_t begin, size_t length) {
            begin = std::min(begin, file->size());
            const auto part = std::span(*file).subspan(begin, std::min(length, file->size() - begin));
            return std::vector<uint8_t>(part.begin(), part.end());
          }};
}

}  // namespace engine
