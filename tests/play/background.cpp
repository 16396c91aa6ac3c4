#include <gtest/gtest.h>

#include <algorithm>

#include "components/app.h"
#include "engine/files.h"
#include "game.h"

using namespace treadline;

TEST(Background, ALevelShowsOnceEverythingInItIsLoaded) {
  Game game("blocks flat*2\n@60 tank PKW_2\n");
  EXPECT_TRUE(game.Level().GetEntities().With<LoadingAssetComponent>().AsSet().IsEmpty());
  for (const std::string& line : game.engine.Get<Log>().Last())
    EXPECT_EQ(line.find("loaded on the spot"), std::string::npos) << line;
}
