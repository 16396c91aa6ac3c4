#include "paths.h"

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <system_error>

std::filesystem::path ContentDir() { return CONTENT_DIR; }
std::filesystem::path DataDir() { return DATA_DIR; }

std::string ReadFile(const std::filesystem::path& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

TemporaryFolder::TemporaryFolder()
    : path([] {
        std::string name = std::filesystem::temp_directory_path() / "treadline-test-XXXXXX";
        if (!mkdtemp(name.data())) throw std::system_error(errno, std::generic_category(), name);
        return name;
      }()) {}
TemporaryFolder::~TemporaryFolder() {
  std::error_code ignored;
  std::filesystem::remove_all(path, ignored);
}
