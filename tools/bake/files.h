#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace bake {

using Path = std::filesystem::path;

std::string ReadFile(const Path&);
/// Leaves a file alone that already holds just this; others see the old or the new one, never half of it.
void WriteFile(const Path&, std::string_view);

/// Tells drawings and recipes apart by what they say.
uint64_t Hash(std::string_view text, uint64_t seed = 14695981039346656037u);
std::string HashName(std::string_view text);

/// Results of earlier runs, found by what they were made from.
class Cache {
 public:
  explicit Cache(Path folder);
  /// Makes the result only if it doesn't exist yet.
  std::string Get(std::string_view source, const std::function<std::string()>& make) const;

 private:
  Path folder_;
};

std::string Compress(std::string_view);
std::string Decompress(std::string_view);

/// Calls work(0) to work(count - 1) on all cores. The first error is thrown at the end.
void InParallel(size_t count, const std::function<void(size_t)>& work);

}  // namespace bake
