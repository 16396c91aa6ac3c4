#pragma once

#include <cstdio>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>

namespace engine {

/// A text beside the save that only grows. A full one is put aside, and the oldest of those put aside goes.
class RollingFile {
 public:
  explicit RollingFile(std::string_view name) : name_(name) {}
  /// Whole lines; on the disk when it returns. False when that cannot be done.
  bool Append(std::string_view lines);
  /// With all that were put aside.
  void Delete();
  std::filesystem::path Path(int number = 0) const;

 private:
  bool Open();
  std::filesystem::path name_;
  std::unique_ptr<std::FILE, int (*)(std::FILE*)> file_{nullptr, std::fclose};
  long size_ = 0;
};

}  // namespace engine
