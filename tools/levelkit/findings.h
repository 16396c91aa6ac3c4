#pragma once

#include <cstddef>
#include <string>

/// What a look at levels has brought: a text for their authors, and how much in it is wrong.
struct Findings {
  std::string text;
  size_t faults = 0;
};
