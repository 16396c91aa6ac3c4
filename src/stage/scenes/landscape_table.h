#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "components/enums.h"
#include "components/prelude.h"

// art/landscapes.txt tells what stands behind, under and in front of the road.

namespace treadline {

/// The hours and weathers that every campaign has.
inline constexpr std::array<std::string_view, 6> Moods{"morning", "noon", "dusk", "night", "storm", "fog"};

struct LandscapeLayer {
  std::string name;
  std::vector<std::string> pieces;
  float scroll = 1, height = 0;
  Color color{1, 1, 1, 1};
  float airHead = 0, airFoot = 0;  // how much of it is lost in the air, at the top and at the foot
};

/// From the back to the front; a place has some layers of its own.
std::vector<LandscapeLayer> LayersOf(std::string_view table, CampaignTypeEnum campaign, std::string_view mood,
                                     std::string_view place);
/// Drawings that may stand behind the road, and surroundings that a level can choose.
std::vector<std::string> SightsOf(std::string_view table, CampaignTypeEnum campaign);
std::vector<std::string> PlacesOf(std::string_view table, CampaignTypeEnum campaign);
/// How a ground looks where it is deepest; below its picture that goes on.
Color DeepColorOf(std::string_view table, std::string_view ground);

}  // namespace treadline
