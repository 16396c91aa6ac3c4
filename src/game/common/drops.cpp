#include "game/common/drops.h"

#include <algorithm>
#include <array>

#include "components/level.h"

namespace treadline {

namespace {

/// Levels, counted from 1, from which on a campaign gives more.
struct CampaignDropTiers {
  CampaignTypeEnum Campaign;
  int Tier2FirstLevel, Tier3FirstLevel;
};
constexpr CampaignDropTiers campaigns[] = {
    {CampaignTypeEnum::Ardennek, 18, 35}, {CampaignTypeEnum::RussianWinter, 18, 35},
    {CampaignTypeEnum::Desert, 18, 35},   {CampaignTypeEnum::RussianSummer, 18, 35},
    {CampaignTypeEnum::Pacific, 11, 21},
};
constexpr std::array TierMultipliers{1, 2, 3};

}  // namespace

int DropTierUtility::GetTierIndex(CampaignTypeEnum campaign, int level) {
  const auto* row = std::ranges::find(campaigns, campaign, &CampaignDropTiers::Campaign);
  if (row == std::end(campaigns)) return 0;
  return level + 1 >= row->Tier3FirstLevel ? 2 : level + 1 >= row->Tier2FirstLevel ? 1 : 0;
}

int DropTierUtility::GetMultiplier(const ecs::EntitySet& levels) {
  if (levels.IsEmpty()) return TierMultipliers[0];
  const Entity level = levels.GetFirstEntity();
  const CampaignTypeEnum campaign = HasCampaignType(level) ? GetCampaignType(level).Value : CampaignTypeEnum::None;
  return TierMultipliers.at(static_cast<size_t>(GetTierIndex(campaign, GetLevelIndex(level).Value)));
}

}  // namespace treadline
