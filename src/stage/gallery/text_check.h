#pragma once

#include <string>
#include <vector>

namespace treadline {

/// What is missing or wrong in the texts of any language, a line each: with its file, and the number of its line there.
std::vector<std::string> FaultsOfTexts();

}  // namespace treadline
