#include "engine/folder_claim.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <thread>

namespace engine {

void MakeFolder(const std::filesystem::path& folder) {
  std::filesystem::path made;
  for (const auto& part : folder) mkdir((made /= part).c_str(), 0700);
}

FolderClaim::FolderClaim(const std::filesystem::path& folder, std::chrono::milliseconds patience) {
  constexpr std::chrono::milliseconds Pause{50};
  MakeFolder(folder);  // where nothing can be written, nothing has to be claimed
  file_ = open((folder / "in_use").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0644);
  const auto isTaken = [this] { return flock(file_, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK; };
  for (; file_ >= 0 && (isRefused_ = isTaken()) && patience > Pause; patience -= Pause)
    std::this_thread::sleep_for(Pause);
}

FolderClaim::~FolderClaim() {
  if (file_ >= 0) close(file_);
}

}  // namespace engine
