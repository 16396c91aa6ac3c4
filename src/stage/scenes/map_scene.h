#pragma once

namespace treadline {

/// Registers the maps of the five campaigns: a road with a sign for every level.
void RegisterCampaignMaps();

}  // namespace treadline
