#include "game/common/drops.h"

#include <array>

#include "components/level.h"
#include "game/common/campaign_rules.h"
#include "game/common/levels.h"

namespace treadline {

int DropTierUtility::GetTierIndex(CampaignTypeEnum campaign, int level) {
  if (KorvathUtility::CampaignIndex(campaign) < 0) return 0;
  const CampaignRules& rules = RulesOf(campaign);
  return level + 1 >= rules.Tier3FirstLevel ? 2 : level + 1 >= rules.Tier2FirstLevel ? 1 : 0;
}

int DropTierUtility::GetMultiplier(const ecs::EntitySet& levels) {
  constexpr std::array TierMultipliers{1, 2, 3};
  if (levels.IsEmpty()) return TierMultipliers[0];
  const Entity level = levels.GetFirstEntity();
  const CampaignTypeEnum campaign = HasCampaignType(level) ? GetCampaignType(level).Value : CampaignTypeEnum::None;
  return TierMultipliers.at(static_cast<size_t>(GetTierIndex(campaign, GetLevelIndex(level).Value)));
}

}  // namespace treadline
