#include "paths.h"

#include <cstdlib>
#include <string>
#include <system_error>

std::filesystem::path ContentDir() { return CONTENT_DIR; }
std::filesystem::path DataDir() { return DATA_DIR; }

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
