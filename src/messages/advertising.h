#pragma once

#include "components/prelude.h"

namespace treadline {

/// Shows a video that pays for this entry of the database.
struct RequestRewardedVideoCommand {
  Entity Value;
};

enum class RewardedVideoResultEnum : int32_t { Rewarded, Failed, Unavailable, NotReady };

/// How a rewarded video ended.
struct RewardedVideoResolved {
  Entity DbEntity;
  RewardedVideoResultEnum Result;
};

/// Shows an advertisement between two scenes.
struct ShowInterstitialCommand {};

/// Lets the player look over what the advertisers may do.
struct ShowPrivacyOptionsCommand {};

}  // namespace treadline
