#pragma once

#include <functional>
#include <sstream>
#include <string>
#include <string_view>

namespace treadline {

/// Reads content/settings/NAME.txt: lines of a word and what belongs to it, and comments behind #. `read` gets each
/// line and says whether it makes sense; one that doesn't is told with its number.
void ReadSettings(std::string_view name, const std::function<bool(std::istringstream& words)>& read);
void ReadSettings(std::string_view text, std::string_view name,
                  const std::function<bool(std::istringstream& words)>& read,
                  const std::function<void(const std::string&)>& complain);

/// The next words as numbers, and nothing after them.
template <class... Numbers>
bool TakeAll(std::istringstream& words, Numbers&... numbers) {
  std::string more;
  return (words >> ... >> numbers) && !(words >> more);
}

}  // namespace treadline
