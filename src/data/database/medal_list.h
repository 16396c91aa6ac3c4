#pragma once

#include <memory>
#include <vector>

#include "components/enums.h"
#include "engine/assets.h"
#include "engine/localization.h"

namespace treadline {

/// A medal for the first victory in one level.
struct Medal {
  int LevelIndex;
  engine::AssetRef<engine::Sprite> MedalImage;
  engine::TextKey MedalLocalization, HeaderLocalization;
};

struct MedalGroup {
  CampaignTypeEnum Campaign;
  std::vector<std::shared_ptr<const Medal>> Medals;
};

/// All medals, campaign by campaign, as the gallery shows them.
struct MedalSettings {
  std::vector<MedalGroup> MedalGroups;
  /// None when the level has no medal. Only the first group of a campaign counts.
  std::shared_ptr<const Medal> FindMedal(CampaignTypeEnum campaignType, int sceneIndex) const;
};

/// Where `MedalSettings` is found among the assets.
inline constexpr const char* MedalSettingsKey = "MedalSettings";
void RegisterMedals();

}  // namespace treadline
