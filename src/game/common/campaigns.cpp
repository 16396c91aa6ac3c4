#include "game/common/campaigns.h"

#include <algorithm>
#include <optional>

#include "components/player.h"
#include "data/player/player_levels.h"
#include "game/common/campaign_rules.h"
#include "game/common/levels.h"

namespace treadline {

TextKey CampaignName(CampaignTypeEnum campaign) { return RulesOf(campaign).Name; }

bool CampaignUnlock::IsGrandfathered(const PlayerWorldCache& cache) {
  constexpr int NotificationKeyRussianUnlocked = 0;
  return cache.HasNotificationSeen(NotificationKeyRussianUnlocked);
}

bool CampaignUnlock::IsUnlocked(const PlayerWorldCache& cache, int totalStars, int index) {
  return totalStars >= KorvathUtility::CampaignRequiredStars(index) || IsGrandfathered(cache);
}

bool CampaignUnlock::IsUnlocked(const PlayerWorldCache& cache, int index) {
  return IsUnlocked(cache, cache.GetTotalStars(), index);
}

bool CampaignUnlock::IsUnstarted(const PlayerWorldCache& cache, int totalStars, CampaignTypeEnum campaign) {
  return IsUnlocked(cache, totalStars, KorvathUtility::CampaignIndex(campaign)) && !cache.IsCampaignStarted(campaign);
}

int CampaignUnlock::MaxRequiredStars() {
  return std::ranges::max_element(AllCampaigns(), {}, &CampaignRules::RequiredStars)->RequiredStars;
}

bool MainMenuStartCampaign::IsFinished(const PlayerWorldCache& cache, CampaignTypeEnum campaign) {
  Entity last;
  return cache.TryGetLevel(campaign, KorvathUtility::LevelCountForCampaign(campaign) - 1, last) &&
         PlayerLevelUtility::IsCompleted(last);
}

int MainMenuStartCampaign::GetReachedLevel(const PlayerWorldCache& cache, CampaignTypeEnum campaign) {
  Entity record;
  for (int level = KorvathUtility::LevelCountForCampaign(campaign) - 1; level > 0; --level)
    if (cache.TryGetLevel(campaign, level, record)) return level;
  return 0;
}

/// The unlocked campaign with the most progress, without finished ones. If all are finished, the last unlocked one.
static int FindMostAdvanced(const PlayerWorldCache& cache) {
  const int stars = cache.GetTotalStars();
  std::optional<int> mostAdvanced;
  int highestLevel = -1, lastUnlocked = 0;
  for (int index = 0; index < KorvathUtility::CampaignCount; ++index) {
    if (!CampaignUnlock::IsUnlocked(cache, stars, index)) continue;
    lastUnlocked = index;
    const CampaignTypeEnum campaign = KorvathUtility::CampaignAt(index);
    const int level = MainMenuStartCampaign::GetReachedLevel(cache, campaign);
    if (MainMenuStartCampaign::IsFinished(cache, campaign) || level <= highestLevel) continue;
    mostAdvanced = index;
    highestLevel = level;
  }
  return mostAdvanced.value_or(lastUnlocked);
}

/// The last campaign played; else the unlocked one with the most progress, if there is one that isn't finished.
int MainMenuStartCampaign::GetIndex(const PlayerWorldCache& cache) {
  const Entity player = cache.PlayerEntity;
  const auto last = HasLastPlayedCampaign(player) ? GetLastPlayedCampaign(player).Value : CampaignTypeEnum::None;
  const int index = KorvathUtility::CampaignIndex(last);
  return index >= 0 ? index : FindMostAdvanced(cache);
}

bool MainMenuStartCampaign::TryStore(const PlayerWorldCache& cache, int index) {
  if (index < 0 || index >= KorvathUtility::CampaignCount || !cache.PlayerEntity.IsAlive()) return false;
  SetLastPlayedCampaign(cache.PlayerEntity, {KorvathUtility::CampaignAt(index)});
  return true;
}

int MapStartLevel::GetIndex(const PlayerWorldCache& cache, CampaignTypeEnum campaign) {
  Entity record;
  for (int level = 0; level < KorvathUtility::LevelCountForCampaign(campaign); ++level) {
    if (cache.TryGetLevel(campaign, level, record) && HasLastPlayed(record)) return level;
  }
  return MainMenuStartCampaign::GetReachedLevel(cache, campaign);
}

void MapStartLevel::MarkLastPlayed(const PlayerWorldCache& cache, CampaignTypeEnum campaign, int level) {
  Entity record;
  if (!cache.TryGetLevel(campaign, level, record)) return;
  for (int other = 0; other < KorvathUtility::LevelCountForCampaign(campaign); ++other) {
    if (cache.TryGetLevel(campaign, other, record)) SetLastPlayed(record, other == level);
  }
}

}  // namespace treadline
