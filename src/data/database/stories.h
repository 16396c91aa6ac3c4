#pragma once

#include <vector>

#include "components/stories.h"

namespace treadline {

/// All stories that belong to levels. A story is known by its place in the list.
struct StorySettings {
  std::vector<Story> Stories;
};

/// Who speaks in each campaign.
struct StoryCharacters {
  std::vector<StoryCharacter> Characters;
  /// None for a campaign without a commander.
  const StoryCharacter* Find(CampaignTypeEnum campaign) const;
};

/// Lines that nobody can make sense of are told in the log and left out.
StorySettings ReadStories(std::string_view text);
void RegisterStories();

}  // namespace treadline
