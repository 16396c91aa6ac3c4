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
/// The commander explains something, or a lesson is about to begin. One that only waits for the first repair box leaves
/// the player alone.
bool IsTeaching(const World& scene);

}  // namespace treadline
