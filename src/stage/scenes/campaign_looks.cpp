#include "stage/scenes/campaign_looks.h"

#include <algorithm>

namespace treadline {

constexpr std::array<CampaignLook, KorvathUtility::CampaignCount> CampaignLooks{{
    {.type = CampaignTypeEnum::Ardennek,
     .card = "menu-ardennek",
     .map = "map-ardennek",
     .garage = "garage",
     .scenery = "scenery",
     .mood = "morning",
     .seed = 3,
     .haze = {.93f, .84f, .64f, 1},
     .terrain = {{.50f, .41f, .30f, .42f}}},
    {.type = CampaignTypeEnum::RussianWinter,
     .card = "menu-russian-winter",
     .map = "map-russian-winter",
     .garage = "garage-russian-winter",
     .scenery = "russian-winter",
     .mood = "noon",
     .seed = 5,
     .haze = {.89f, .93f, .95f, 1},
     .terrain = {{.94f, .96f, 1, .6f}, "fx-snow", {1, 1, 1, .9f}, {.36f, .46f, .58f, .9f}}},
    {.type = CampaignTypeEnum::Desert,
     .card = "menu-desert",
     .map = "map-desert",
     .garage = "garage-desert",
     .scenery = "desert",
     .mood = "morning",
     .seed = 2,
     .haze = {.95f, .84f, .65f, 1},
     .terrain = {.dust = {.87f, .74f, .52f, .6f}, .clodColor = {1, .9f, .7f, 1}, .track = {.42f, .29f, .15f, .75f}}},
    {.type = CampaignTypeEnum::RussianSummer,
     .card = "menu-russian-summer",
     .map = "map-russian-summer",
     .garage = "garage",
     .scenery = "russian-summer",
     .mood = "noon",
     .seed = 4,
     .haze = {.89f, .93f, .82f, 1},
     .terrain = {{.62f, .53f, .38f, .45f}}},
    {.type = CampaignTypeEnum::Pacific,
     .card = "menu-pacific",
     .map = "map-pacific",
     .garage = "garage-pacific",
     .scenery = "pacific",
     .mood = "noon",
     .seed = 6,
     .haze = {.85f, .93f, .88f, 1},
     .terrain = {.dust = {.74f, .66f, .50f, .45f}, .clodColor = {1, .95f, .8f, 1}, .track = {.36f, .26f, .16f, .75f}}},
}};

const CampaignLook& LookOf(CampaignTypeEnum campaign) {
  const auto look = std::ranges::find(CampaignLooks, campaign, &CampaignLook::type);
  return look == CampaignLooks.end() ? CampaignLooks.front() : *look;
}

}  // namespace treadline
