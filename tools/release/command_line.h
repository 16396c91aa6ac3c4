#pragma once

#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace release {

/// Options as the build machines write them: a name, and behind it its value.
class CommandLineArgParser {
 public:
  explicit CommandLineArgParser(std::vector<std::string> args) : args_(std::move(args)) {}
  const std::vector<std::string>& Args() const { return args_; }
  /// What stands earlier wins.
  void AppendArgs(const std::vector<std::string>& more) { args_.insert(args_.end(), more.begin(), more.end()); }

  /// -1 when there is none.
  int FindKeyIndex(std::string_view key) const;
  bool HasKey(std::string_view key) const { return FindKeyIndex(key) >= 0; }
  /// Whatever stands behind the name, be it another name.
  std::string GetStringKey(std::string_view key, std::string missing = {}) const;
  /// Throws std::invalid_argument for what is no whole number of 32 bits.
  int GetIntKey(std::string_view key, int missing) const;

 private:
  const std::string* ValueOf(std::string_view key) const;
  std::vector<std::string> args_;
};

}  // namespace release
