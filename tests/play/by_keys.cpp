#include <SDL_scancode.h>
#include <gtest/gtest.h>

#include <cmath>

#include "app/autoplay.h"
#include "components/combat.h"
#include "components/health.h"
#include "components/motion.h"
#include "components/unit.h"
#include "engine/input.h"
#include "game.h"
#include "game/common/buddies.h"
#include "messages/combat.h"
#include "messages/level.h"
#include "ui/hud/tap_target.h"

// A keyboard is enough for every encounter.

using namespace treadline;

namespace {

/// Drives on, stands to fire at whatever is in reach, presses X for marks and F beside a friend.
class Typist {
 public:
  explicit Typist(Game& game) : game_(game), input_(game.engine.Get<Input>()) {}

  bool Wins() {
    constexpr int LongestRun = 120 * 60;
    std::optional<bool> hasWon;
    const World level = game_.Level();
    const auto won = level.Subscribe<LevelCompletedMessage>([&](const LevelCompletedMessage&) { hasWon = true; });
    const auto lost = level.Subscribe<OnPlayerDiedMessage>([&](const OnPlayerDiedMessage&) { hasWon = false; });
    for (int frame = 0; frame < LongestRun && !hasWon; ++frame) {
      Press(frame);
      game_.Frame();
    }
    return hasWon.value_or(false);
  }

 private:
  void Press(int frame) {
    constexpr float Reach = 20;
    const World level = game_.Level();
    const float x = game_.X();
    bool hasMark = false;
    for (const Entity launcher : level.GetEntities().With<RocketLauncherEnemyGUI>().AsEnumerable())
      hasMark |= launcher.Get<RocketLauncherEnemyGUI>() && launcher.Get<RocketLauncherEnemyGUI>()->IsShown();
    const Entity enemy = Autoplay::FindEnemy(level, x);
    const bool hasEnemy = !(enemy == Entity::Dummy) && GetPosition(enemy).Value.x - x < Reach;
    float drive = hasMark || hasEnemy ? 0 : 1;
    bool mends = false;
    for (const Entity buddy : BuddyUtility::GetActiveBuddies(level).AsEnumerable()) {
      const float away = GetPosition(buddy).Value.x - x;
      drive = std::abs(away) < 1.5f ? 0 : std::copysign(1.0f, away);
      mends = drive == 0;
    }
    const bool taps = frame % 20 < 3;
    input_.FeedKey(SDL_SCANCODE_D, drive > 0);
    input_.FeedKey(SDL_SCANCODE_A, drive < 0);
    input_.FeedKey(SDL_SCANCODE_F, mends || HasCaterpillarDamage(game_.Tank()));
    input_.FeedKey(SDL_SCANCODE_X, hasMark && taps);
    input_.FeedKey(SDL_SCANCODE_SPACE, hasEnemy && !mends && taps);
  }

  Game& game_;
  Input& input_;
};

}  // namespace

TEST(Keys, WinAgainstRocketLaunchers) {
  Game game("blocks flat*4\n@60 rockets n=2 left=-30 right=13\n@95 tank PKW_2\n");
  EXPECT_TRUE(Typist(game).Wins());
}

TEST(Keys, WinBesideAFriendInNeed) {
  Game game("blocks flat*4\n@50 buddy M24 every=4 hp=300 : PKW_2*2\n");
  EXPECT_TRUE(Typist(game).Wins());
}
