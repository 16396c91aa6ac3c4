#pragma once

#include <filesystem>

/// content/ of the source tree.
std::filesystem::path ContentDir();
/// What the build baked from it.
std::filesystem::path DataDir();
