#include "release/command_line.h"

#include <algorithm>

#include "core/parse.h"

namespace release {

int CommandLineArgParser::FindKeyIndex(std::string_view key) const {
  const auto found = std::find(args_.begin(), args_.end(), key);
  return found == args_.end() ? -1 : static_cast<int>(found - args_.begin());
}

const std::string* CommandLineArgParser::ValueOf(std::string_view key) const {
  const auto behind = static_cast<size_t>(FindKeyIndex(key) + 1);
  return behind == 0 || behind == args_.size() ? nullptr : &args_[behind];
}

std::string CommandLineArgParser::GetStringKey(std::string_view key, std::string missing) const {
  const std::string* value = ValueOf(key);
  return value ? *value : std::move(missing);
}

int CommandLineArgParser::GetIntKey(std::string_view key, int missing) const {
  const std::string* value = ValueOf(key);
  if (!value) return missing;
  std::string_view digits = core::Trimmed(*value);
  if (digits.starts_with('+')) digits.remove_prefix(1);
  if (const std::optional<int> number = core::ParseNumber<int>(digits)) return *number;
  throw std::invalid_argument(std::string(key) + " is no whole number: " + *value);
}

}  // namespace release
