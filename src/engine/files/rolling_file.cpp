#include "engine/files/rolling_file.h"

#include "engine/files.h"

namespace engine {

namespace {

constexpr long FileLimit = 1 << 20;
constexpr int FilesKept = 5;

}  // namespace

std::filesystem::path RollingFile::Path(int number) const {
  std::filesystem::path name = name_;
  if (number > 0) name.replace_extension(std::to_string(number) + name_.extension().string());  // log.1.txt
  return Engine::Current().Get<Files>().SaveDir() / name;
}

bool RollingFile::Open() {
  std::error_code ignored;
  std::filesystem::create_directories(Path().parent_path(), ignored);
  file_.reset(std::fopen(Path().c_str(), "a"));
  if (!file_) return false;
  std::fseek(file_.get(), 0, SEEK_END);
  size_ = std::ftell(file_.get());
  return true;
}

bool RollingFile::Append(std::string_view lines) {
  if (file_ && size_ + static_cast<long>(lines.size()) > FileLimit) {
    file_.reset();
    std::error_code ignored;
    for (int number = FilesKept - 1; number > 0; --number)
      std::filesystem::rename(Path(number - 1), Path(number), ignored);
  }
  if (!file_ && !Open()) return false;
  const size_t written = std::fwrite(lines.data(), 1, lines.size(), file_.get());
  size_ += static_cast<long>(written);
  return std::fflush(file_.get()) == 0 && written == lines.size();
}

void RollingFile::Delete() {
  file_.reset();
  std::error_code ignored;
  for (int number = 0; number < FilesKept; ++number) std::filesystem::remove(Path(number), ignored);
}

}  // namespace engine
