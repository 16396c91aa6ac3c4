#pragma once

#include <array>
#include <cstdint>

#include "components/enums.h"
#include "components/prelude.h"

namespace treadline {

/// What a campaign looks like in menus and on maps.
struct CampaignLook {
  CampaignTypeEnum type;
  const char *card, *board, *mood;
  uint32_t seed;  // of the landscape behind the menu
  Color air;      // what lies far away is lost in it
};
/// In the order of their numbers.
inline constexpr std::array<CampaignLook, 5> CampaignLooks{{
    {CampaignTypeEnum::Ardennek, "menu-ardennek", "map-ardennek", "morning", 3, {.93f, .84f, .64f, 1}},
    {CampaignTypeEnum::RussianWinter, "menu-russian-winter", "map-russian-winter", "noon", 5, {.89f, .93f, .95f, 1}},
    {CampaignTypeEnum::Desert, "menu-desert", "map-desert", "morning", 2, {.95f, .84f, .65f, 1}},
    {CampaignTypeEnum::RussianSummer, "menu-russian-summer", "map-russian-summer", "noon", 4, {.89f, .93f, .82f, 1}},
    {CampaignTypeEnum::Pacific, "menu-pacific", "map-pacific", "noon", 6, {.85f, .93f, .88f, 1}},
}};

}  // namespace treadline
