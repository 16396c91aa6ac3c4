#pragma once

#include <chrono>
#include <filesystem>
#include <string_view>

namespace engine {

/// Where the files of a player lie, unless a folder is named.
std::filesystem::path PlayersFolder(std::string_view productName);

/// With those that it lies in. They are the player's alone: no other user of the computer looks into a save or a diary.
void MakeFolder(const std::filesystem::path& folder);

/// Keeps a folder for this run of the program, until its end: of two that save, each would put its own save in the
/// place of the other's.
class FolderClaim {
 public:
  /// Waits for another run that is just ending.
  FolderClaim(const std::filesystem::path& folder, std::chrono::milliseconds patience);
  FolderClaim(const FolderClaim&) = delete;
  FolderClaim& operator=(const FolderClaim&) = delete;
  ~FolderClaim();
  /// Another run has the folder.
  bool IsRefused() const { return isRefused_; }

 private:
  int file_;
  bool isRefused_ = false;
};

}  // namespace engine
