#pragma once

#include <string_view>

namespace treadline {

/// Lets a text beside the save, remote.txt, say what a release would hear from afar: "key = value", a line for each.
void ProvideRemoteFile();

/// Whether a setting is "true" or "1" there.
bool IsOnFromAfar(std::string_view setting);

}  // namespace treadline
