#pragma once

#include <string>
#include <vector>

namespace treadline {

/// Pictures, sounds and templates that a record or the code names and nobody has, a line each. Builds every template.
std::vector<std::string> MissingAssets();

}  // namespace treadline
