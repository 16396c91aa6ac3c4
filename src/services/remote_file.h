#pragma once

namespace treadline {

/// Lets a text beside the save, remote.txt, say what a release would hear from afar: "key = value", a line for each.
void ProvideRemoteFile();

}  // namespace treadline
