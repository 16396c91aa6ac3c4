#pragma once

#include <string>
#include <vector>

namespace treadline {

/// Pictures, sounds and templates that records or code name but that are missing, a line each. Builds every template.
std::vector<std::string> MissingAssets();

}  // namespace treadline
