#pragma once

#include <string>
#include <vector>

#include "components/stories.h"
#include "engine/assets.h"

namespace treadline {

/// All stories that belong to levels. A story is known by its place in the list.
struct StorySettings {
  std::vector<Story> Stories;
};

/// The commander of a campaign.
struct StoryCharacter {
  engine::TextKey Name;
  CampaignTypeEnum CampaignType{};
  engine::AssetRef<engine::Sprite> Sprite;
};

/// The speaker of each campaign.
struct StoryCharacters {
  std::vector<StoryCharacter> Characters;
  /// None for a campaign without a commander.
  const StoryCharacter* Find(CampaignTypeEnum campaign) const;
};

/// The recording of a line, which is called as the line is in content/strings; below 0 for none.
int VoiceOf(std::string key);

/// Lines that make no sense are told in the log and left out.
StorySettings ReadStories(std::string_view text);
void RegisterStories();

}  // namespace treadline
