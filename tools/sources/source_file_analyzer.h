#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace sources {

/// What stands in the program's own files.
class SourceFileAnalyzer {
 public:
  struct FileDescriptor {
    std::string FilePath, FileContent;
  };
  SourceFileAnalyzer() = default;
  /// All source files below a folder.
  explicit SourceFileAnalyzer(const std::filesystem::path& folder);
  const std::vector<FileDescriptor>& SourceFiles() const { return files_; }
  /// Only those that have this in their text.
  void Keep(std::string_view text);
  /// Files whose path contains `except` don't count; without one, all do.
  bool IsStringUsedInFile(std::string_view text, std::string_view except) const;

 private:
  std::vector<FileDescriptor> files_;
};

}  // namespace sources
