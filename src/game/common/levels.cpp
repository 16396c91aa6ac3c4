#include "game/common/levels.h"

#include <fmt/format.h>

#include <array>
#include <span>
#include <stdexcept>

#include "data/database/guids.h"
#include "game/common/level_table.h"

namespace treadline {
namespace {

using namespace GUIDConstants;

struct CampaignRow {
  std::string_view firstLevelScene, mapScene;
  int requiredStars, homeSoldier, awaySoldier;
};

constexpr std::array<CampaignRow, KorvathUtility::CampaignCount> Campaigns{{
    {"d652f8ea4b57c3749a3f806ddc02a96f", "337fe47353a6a5943b4d76bd4d346d69", 0, AMERICAN_SOLDIER, GERMAN_SOLDIER},
    {"408d73facd6c2494491f3f8b6421ad17", "d765ed66389f9db44a0603fdc32e00ba", 25, RUSSIAN_SOLDIER,
     GERMAN_SOLDIER_WINTER},
    {"f35ed37541ec5924cb8cce6cc1a004e2", "0897ebbe411dfbf4a8e6f6920229eca0", 60, GERMAN_SOLDIER_DESERT,
     AMERICAN_DESERT_SOLDIER},
    {"4a4ed90801558a3458a7286072356c15", "fbafbe5f55c7ec645baad16527a9cf63", 100, GERMAN_SOLDIER,
     RUSSIAN_SOLDIER_SUMMER},
    {"0d8802d3b06dd0e40b0429ac5bd299ed", "38c6238cc5655e641a1f78500089c36a", 150, AMERICAN_SOLDIER_PACIFIC,
     JAPANESE_SOLDIER},
}};

const CampaignRow* RowOf(CampaignTypeEnum campaign) {
  const int index = KorvathUtility::CampaignIndex(campaign);
  return index < 0 ? nullptr : &Campaigns[static_cast<size_t>(index)];
}

const LevelRow* RowOf(CampaignTypeEnum campaign, int level) {
  const std::span<const LevelRow> levels = LevelsOf(campaign);
  return level >= 0 && level < std::ssize(levels) ? &levels[static_cast<size_t>(level)] : nullptr;
}

/// Names of scenes never change: they stand in saves.
std::string SceneKey(CampaignTypeEnum campaign, int level) {
  uint64_t parts[2] = {0x9AE16A3B2F90404Fu, 0xC949C7DEE5A1F3B7u};
  for (uint64_t& part : parts) {
    part ^= static_cast<uint64_t>(campaign) << 32 | static_cast<uint64_t>(level);
    part = (part ^ (part >> 30)) * 0xBF58476D1CE4E5B9u;
    part = (part ^ (part >> 27)) * 0x94D049BB133111EBu;
    part ^= part >> 31;
  }
  return fmt::format("{:016x}{:016x}", parts[0], parts[1]);
}

}  // namespace

int KorvathUtility::CampaignIndex(CampaignTypeEnum campaign) {
  const int index = static_cast<int>(campaign) - 1;
  return index >= 0 && index < CampaignCount ? index : -1;
}

CampaignTypeEnum KorvathUtility::CampaignAt(int index) {
  return index >= 0 && index < CampaignCount ? static_cast<CampaignTypeEnum>(index + 1) : CampaignTypeEnum::None;
}

int KorvathUtility::LevelCountForCampaign(CampaignTypeEnum campaign) {
  return static_cast<int>(LevelsOf(campaign).size());
}

bool KorvathUtility::HasLevel(CampaignTypeEnum campaign, int level) { return level < LevelCountForCampaign(campaign); }

std::string KorvathUtility::LevelScene(CampaignTypeEnum campaign, int level) {
  if (!RowOf(campaign, level))
    throw std::out_of_range(fmt::format("campaign {} has no level {}", static_cast<int>(campaign), level));
  return level == 0 ? std::string(RowOf(campaign)->firstLevelScene) : SceneKey(campaign, level);
}

int KorvathUtility::RequiredPowerForLevel(CampaignTypeEnum campaign, int level) {
  const LevelRow* row = RowOf(campaign, level);
  return row ? row->requiredPower : 0;
}

std::optional<KorvathUtility::StarThresholds> KorvathUtility::TryGetStarThresholds(CampaignTypeEnum campaign,
                                                                                   int level) {
  const LevelRow* row = RowOf(campaign, level);
  if (!row) return {};
  return StarThresholds{row->threeStarMaxDamage, row->twoStarMaxDamage, row->referenceMaxHP};
}

std::string_view KorvathUtility::CampaignIdToMapAddress(int index) {
  return index >= 0 && index < CampaignCount ? Campaigns[static_cast<size_t>(index)].mapScene : std::string_view();
}

std::optional<KorvathUtility::Soldiers> KorvathUtility::TryGetSoldierIdByCampaignType(CampaignTypeEnum campaign) {
  const CampaignRow* row = RowOf(campaign);
  if (!row) return {};
  return Soldiers{row->homeSoldier, row->awaySoldier};
}

int KorvathUtility::CampaignRequiredStars(int index) {
  return index >= 0 && index < CampaignCount ? Campaigns[static_cast<size_t>(index)].requiredStars : 0;
}

}  // namespace treadline
