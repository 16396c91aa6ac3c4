#include "load.h"

#include <gtest/gtest.h>

using namespace treadline;

TEST(Load, LevelsThatFollowTheLastTenPayLikeThem) {
  EXPECT_EQ(LimitsOf({.campaign = CampaignTypeEnum::Ardennek, .index = 50}, {}).mostSilver, 35);
  EXPECT_EQ(LimitsOf({.campaign = CampaignTypeEnum::Pacific, .index = 30}, {}).mostSilver, 39);
}
