#pragma once

#include <filesystem>

namespace treadline {

/// Lets a folder be the cloud, such as one that the player's devices share.
void UseCloudFolder(const std::filesystem::path& folder);

}  // namespace treadline
