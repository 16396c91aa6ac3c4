#include "components/registration.h"

#include <gtest/gtest.h>

#include <fstream>

#include "components/text_keys.h"
#include "paths.h"

using namespace treadline;

TEST(Components, AreAllListed) { EXPECT_EQ(RegisterComponents(), (ComponentCounts{263, 106, 15, 5})); }

// Code knows a text by the number that the authored list gives it.
TEST(Components, TextKeysAreTheAuthoredOnes) {
  std::ifstream file(ContentDir() / "strings/keys.txt");
  std::string line;
  int count = 0;
  while (std::getline(file, line)) {
    if (line.empty() || line.starts_with("//")) continue;
    const std::string name = line.substr(0, line.find(' ')), entry = line.substr(line.rfind(' ') + 1);
    const std::optional<engine::TextKey> key = FindTextKey(name);
    EXPECT_EQ(key ? std::to_string(key->entry) : "none", entry) << name;
    ++count;
  }
  EXPECT_EQ(count, 324);
}
