#pragma once

#include <string_view>
#include <vector>

#include "components/prelude.h"
#include "components/tutorial.h"

namespace treadline {

/// All lessons. Saves remember one by its place in the list.
struct TutorialSetting {
  std::vector<TutorialSequence> Tutorials;
};

/// Lines that make no sense are told in the log and left out.
TutorialSetting ReadLessons(std::string_view text);
void RegisterLessons();

}  // namespace treadline
