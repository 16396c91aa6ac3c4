#pragma once

#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "files.h"

namespace bake {

/// The folder that the game loads from. It remembers what each file was made from, so that only what changed is made
/// again, and its manifest names every asset.
class Output {
 public:
  explicit Output(Path folder);

  /// Enters an asset; a line of the manifest is: key, kind, file, labels.
  void Add(const std::string& key, const std::string& kind, const std::string& file, const std::string& labels = {});
  /// Whether a file must be made, because it is missing or was made from something else.
  bool IsStale(const std::string& file, uint64_t source);
  void Write(const std::string& file, std::string_view text);
  Path In(const std::string& file) const { return folder_ / file; }
  /// A second name for an asset.
  void Alias(const std::string& key, const std::string& target);

  /// Writes the manifest and removes what nothing leads to any more.
  void Finish();

 private:
  struct Asset {
    std::string kind, file, labels;
  };
  Path folder_;
  std::mutex mutex_;
  std::map<std::string, uint64_t> before_, now_;
  std::map<std::string, Asset> assets_;
};

}  // namespace bake
