#include "paths.h"

std::filesystem::path ContentDir() { return CONTENT_DIR; }
std::filesystem::path DataDir() { return DATA_DIR; }
