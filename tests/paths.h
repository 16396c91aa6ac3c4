#pragma once

#include <filesystem>

/// content/ of the source tree.
std::filesystem::path ContentDir();
/// What the build baked from it.
std::filesystem::path DataDir();

/// An empty folder of a test's own, which goes with it. Others may run the same test at the same time.
class TemporaryFolder {
 public:
  TemporaryFolder();
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;
  ~TemporaryFolder();
  const std::filesystem::path path;
};
