#pragma once

#include <string>

#include "components/enums.h"

namespace treadline {

/// The name of the template of a campaign's garage.
std::string GarageAddress(CampaignTypeEnum campaign);
void RegisterGarages();

}  // namespace treadline
