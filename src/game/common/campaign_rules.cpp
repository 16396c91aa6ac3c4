#include "game/common/campaign_rules.h"

#include <algorithm>
#include <iterator>

#include "components/text_keys.h"
#include "game/common/levels.h"
#include "messages/analytics.h"

namespace treadline {
namespace {

using namespace GUIDConstants;
using namespace LocalizationKeys;
using Profile = PlayerProfileSnapshotAnalyticsEvent;

constexpr CampaignRules Campaigns[] = {
    {.Type = CampaignTypeEnum::Ardennek,
     .Folder = "ardennek",
     .Name = main_menu_campaign_1,
     .Levels = LevelTable::Ardennek,
     .FirstLevelScene = "d652f8ea4b57c3749a3f806ddc02a96f",
     .MapScene = "337fe47353a6a5943b4d76bd4d346d69",
     .Tanks = ARDENNEK_PLAYER_TANK_GUIDS,
     .FriendlySoldier = AMERICAN_SOLDIER,
     .EnemySoldier = GERMAN_SOLDIER,
     .EnemyPrefix = "GERMAN_",
     .Tips = {AUDIO__VICTORY_DOUBLE_UP_ARDENNEK, AUDIO__VICTORY_THAT_WAS_CLOSE_ARDENNEK,
              AUDIO__VICTORY_AMAZING_COMMANDER_ARDENNEK, AUDIO__VICTORY_PROUD_ARDENNEK,
              AUDIO__VICTORY_WHAT_A_WIN_ARDENNEK, AUDIO__TIP_MORE_SPEED_ARDENNEK,
              AUDIO__TIP_DIFFERENT_AMMUNITION_ARDENNEK, AUDIO__TIP_TRY_SOME_UPGRADES_ARDENNEK,
              AUDIO__TIP_DONT_GIVE_UP_ARDENNEK},
     .LastLevel = &Profile::LastLevelArdennek},
    {.Type = CampaignTypeEnum::RussianWinter,
     .Folder = "russian-winter",
     .Name = main_menu_campaign_2,
     .Levels = LevelTable::RussianWinter,
     .RequiredStars = 25,
     .FirstLevelScene = "408d73facd6c2494491f3f8b6421ad17",
     .MapScene = "d765ed66389f9db44a0603fdc32e00ba",
     .HasSnow = true,
     .Tanks = RUSSIANWINTER_PLAYER_TANK_GUIDS,
     .FriendlySoldier = RUSSIAN_SOLDIER,
     .EnemySoldier = GERMAN_SOLDIER_WINTER,
     .EnemyPrefix = "RUSSIAN_",
     .Tips = {AUDIO__VICTORY_DOUBLE_UP_RUSSIANWINTER, AUDIO__VICTORY_THAT_WAS_CLOSE_RUSSIANWINTER,
              AUDIO__VICTORY_AMAZING_COMMANDER_RUSSIANWINTER, AUDIO__VICTORY_PROUD_RUSSIANWINTER,
              AUDIO__VICTORY_WHAT_A_WIN_RUSSIANWINTER, AUDIO__TIP_MORE_SPEED_RUSSIANWINTER,
              AUDIO__TIP_DIFFERENT_AMMUNITION_RUSSIANWINTER, AUDIO__TIP_TRY_SOME_UPGRADES_RUSSIANWINTER,
              AUDIO__TIP_DONT_GIVE_UP_RUSSIANWINTER},
     .LastLevel = &Profile::LastLevelRussianWinter},
    {.Type = CampaignTypeEnum::Desert,
     .Folder = "desert",
     .Name = main_menu_campaign_3,
     .Levels = LevelTable::Desert,
     .RequiredStars = 60,
     .FirstLevelScene = "f35ed37541ec5924cb8cce6cc1a004e2",
     .MapScene = "0897ebbe411dfbf4a8e6f6920229eca0",
     .Tanks = DESERT_PLAYER_TANK_GUIDS,
     .FriendlySoldier = GERMAN_SOLDIER_DESERT,
     .EnemySoldier = AMERICAN_DESERT_SOLDIER,
     .Bomber = SPITFIRE,
     .EnemyPrefix = "BRITISH_",
     .Tips = {AUDIO__VICTORY_DOUBLE_UP_DESERT, AUDIO__VICTORY_THAT_WAS_CLOSE_DESERT,
              AUDIO__VICTORY_AMAZING_COMMANDER_DESERT, AUDIO__VICTORY_PROUD_DESERT, AUDIO__VICTORY_WHAT_A_WIN_DESERT,
              AUDIO__TIP_MORE_SPEED_DESERT, AUDIO__TIP_DIFFERENT_AMMUNITION_DESERT, AUDIO__TIP_TRY_SOME_UPGRADES_DESERT,
              AUDIO__TIP_DONT_GIVE_UP_DESERT},
     .LastLevel = &Profile::LastLevelDesert},
    {.Type = CampaignTypeEnum::RussianSummer,
     .Folder = "russian-summer",
     .Name = main_menu_campaign_4,
     .Levels = LevelTable::RussianSummer,
     .RequiredStars = 100,
     .FirstLevelScene = "4a4ed90801558a3458a7286072356c15",
     .MapScene = "fbafbe5f55c7ec645baad16527a9cf63",
     .Tanks = RUSSIANSUMMER_PLAYER_TANK_GUIDS,
     .FriendlySoldier = GERMAN_SOLDIER,
     .EnemySoldier = RUSSIAN_SOLDIER_SUMMER,
     .Bomber = ENEMY_RUSSIAN_AIRPLANE_NORMAL,
     .EnemyPrefix = "ENEMY_RUSSIAN_",
     .Tips = {AUDIO__VICTORY_DOUBLE_UP_RUSSIANSUMMER, AUDIO__VICTORY_THAT_WAS_CLOSE_RUSSIANSUMMER,
              AUDIO__VICTORY_AMAZING_COMMANDER_RUSSIANSUMMER, AUDIO__VICTORY_PROUD_RUSSIANSUMMER,
              AUDIO__VICTORY_WHAT_A_WIN_RUSSIANSUMMER, AUDIO__TIP_MORE_SPEED_RUSSIANSUMMER,
              AUDIO__TIP_DIFFERENT_AMMUNITION_RUSSIANSUMMER, AUDIO__TIP_TRY_SOME_UPGRADES_RUSSIANSUMMER,
              AUDIO__TIP_DONT_GIVE_UP_RUSSIANSUMMER},
     .LastLevel = &Profile::LastLevelRussianSummer},
    {.Type = CampaignTypeEnum::Pacific,
     .Folder = "pacific",
     .Name = main_menu_campaign_5,
     .Levels = LevelTable::Pacific,
     .RequiredStars = 150,
     .FirstLevelScene = "0d8802d3b06dd0e40b0429ac5bd299ed",
     .MapScene = "38c6238cc5655e641a1f78500089c36a",
     .Tier2FirstLevel = 11,
     .Tier3FirstLevel = 21,
     .Tanks = PACIFIC_PLAYER_TANK_GUIDS,
     .FriendlySoldier = AMERICAN_SOLDIER_PACIFIC,
     .EnemySoldier = JAPANESE_SOLDIER,
     .EnemyPrefix = "JAPAN_",
     .Tips = {AUDIO__VICTORY_DOUBLE_UP_PACIFIC, AUDIO__VICTORY_THAT_WAS_CLOSE_PACIFIC,
              AUDIO__VICTORY_AMAZING_COMMANDER_PACIFIC, AUDIO__VICTORY_PROUD_PACIFIC, AUDIO__VICTORY_WHAT_A_WIN_PACIFIC,
              AUDIO__TIP_MORE_SPEED_PACIFIC, AUDIO__TIP_DIFFERENT_AMMUNITION_PACIFIC,
              AUDIO__TIP_TRY_SOME_UPGRADES_PACIFIC, AUDIO__TIP_DONT_GIVE_UP_PACIFIC},
     .GarageCameraHeight = 1,
     .LastLevel = &Profile::LastLevelPacific},
};
static_assert(std::size(Campaigns) == KorvathUtility::CampaignCount, "each campaign has a row");

}  // namespace

std::span<const CampaignRules> AllCampaigns() { return Campaigns; }

const CampaignRules& RulesOf(CampaignTypeEnum campaign) {
  const auto* row = std::ranges::find(Campaigns, campaign, &CampaignRules::Type);
  return row == std::end(Campaigns) ? Campaigns[0] : *row;
}

}  // namespace treadline
