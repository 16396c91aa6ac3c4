#include "engine/folder_claim.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <thread>

namespace engine {

FolderClaim::FolderClaim(const std::filesystem::path& folder, std::chrono::milliseconds patience) {
  constexpr std::chrono::milliseconds Pause{50};
  std::error_code ignored;  // where nothing can be written, nothing has to be claimed
  std::filesystem::create_directories(folder, ignored);
  file_ = open((folder / "in_use").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0644);
  const auto isTaken = [this] { return flock(file_, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK; };
  for (; file_ >= 0 && (isRefused_ = isTaken()) && patience > Pause; patience -= Pause)
    std::this_thread::sleep_for(Pause);
}

FolderClaim::~FolderClaim() {
  if (file_ >= 0) close(file_);
}

}  // namespace engine
