#pragma once

#include "components/enums.h"
#include "data/player/player_world.h"
#include "engine/localization.h"

namespace treadline {

/// What the player calls it.
TextKey CampaignName(CampaignTypeEnum campaign);

/// Campaigns are opened by stars from all campaigns together.
class CampaignUnlock {
 public:
  /// Players that had come far before stars counted keep every campaign open.
  static bool IsGrandfathered(const PlayerWorldCache& cache);
  static bool IsUnlocked(const PlayerWorldCache& cache, int totalStars, int index);
  static bool IsUnlocked(const PlayerWorldCache& cache, int index);
  /// Open, and never tried.
  static bool IsUnstarted(const PlayerWorldCache& cache, int totalStars, CampaignTypeEnum campaign);
  static int MaxRequiredStars();
};

/// Which campaign the menu shows first: the last one played, else the open one in which the player has come farthest.
class MainMenuStartCampaign {
 public:
  static int GetIndex(const PlayerWorldCache& cache);
  static bool IsFinished(const PlayerWorldCache& cache, CampaignTypeEnum campaign);
  static int GetReachedLevel(const PlayerWorldCache& cache, CampaignTypeEnum campaign);
  /// True when the player's record now names this campaign. The caller asks for a save afterwards.
  static bool TryStore(const PlayerWorldCache& cache, int index);
};

/// At which level the map of a campaign begins: the last one played, else the farthest that is open.
class MapStartLevel {
 public:
  static int GetIndex(const PlayerWorldCache& cache, CampaignTypeEnum campaign);
  static void MarkLastPlayed(const PlayerWorldCache& cache, CampaignTypeEnum campaign, int level);
};

}  // namespace treadline
