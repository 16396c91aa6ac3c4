#pragma once

#include <string>

#include "components/enums.h"

namespace treadline {

/// The template of a campaign's workshop.
std::string GarageAddress(CampaignTypeEnum campaign);
void RegisterGarages();

}  // namespace treadline
