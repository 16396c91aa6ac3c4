#pragma once

#include <string>
#include <vector>

#include "components/enums.h"
#include "components/prelude.h"
#include "engine/localized_text.h"

namespace treadline {

enum class StoryLocationType : int32_t { None, BeforeLevel, AfterLevel, Opening };

/// The level shows itself before its workshop opens: a tank comes ashore, or a story is told over the picture.
WORLD_FLAG(InOpening)
/// The level was won, and the player came back to look around in its workshop.
WORLD_FLAG(GarageVisit)

/// What a campaign's commander says, line by line. On an entity: this story is to be shown.
struct Story {
  int Level = 0;
  std::vector<engine::LocalizedText> Localizations;
  std::vector<int> AudioDialogues;  // the voice of each line: a record of the database, or below 0 for none
  StoryLocationType LocationType{};
  CampaignTypeEnum Campaign{};
};

/// A story of one line. A ready text goes before the one of the language.
struct SingleStory {
  int Level = 0;
  engine::LocalizedText Localizations;
  std::string Text;
  int AudioDialogue = 0;  // below 0 for none
  StoryLocationType LocationType{};
  CampaignTypeEnum Campaign{};
};

}  // namespace treadline
