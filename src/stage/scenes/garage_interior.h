#pragma once

#include <string>

#include "components/enums.h"

namespace treadline {

/// The key of the template for a campaign's garage.
std::string GarageTemplateKey(CampaignTypeEnum campaign);
void RegisterGarages();

}  // namespace treadline
