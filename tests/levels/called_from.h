#pragma once

#include <gtest/gtest.h>

#include <source_location>

/// As the last parameter of a helper function, adds the line of its caller to all failures inside the function:
/// `void DriveTo(Game& game, float x, const CalledFrom& = {})`
class CalledFrom {
 public:
  CalledFrom(std::source_location caller = std::source_location::current())
      : trace_(caller.file_name(), static_cast<int>(caller.line()), "called from here") {}

 private:
  testing::ScopedTrace trace_;
};
