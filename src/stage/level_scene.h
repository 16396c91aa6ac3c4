#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "components/enums.h"

namespace treadline {

/// A level of a campaign, counted from 0.
struct LevelName {
  CampaignTypeEnum Campaign;
  int Index;
};
/// What "ardennek/1" means; nothing when there is no such level.
std::optional<LevelName> ReadLevelName(std::string_view name);

/// A scene for every level of every campaign.
void RegisterLevels();

}  // namespace treadline
