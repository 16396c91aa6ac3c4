#include <gtest/gtest.h>

#include "components/text_keys.h"
#include "components/ui.h"
#include "engine/localization.h"
#include "game.h"
#include "game/common/tracked_message.h"
#include "ui/hud/speech_bubbles.h"
#include "ui/kit/error_popup.h"

using namespace treadline;

TEST(Reading, WhatGoesByItselfStandsUntilItIsRead) {
  for (const char* language : {"en", "ja"}) {
    Game game("blocks flat\n");
    game.engine.Get<Localization>().Select(language);
    const auto stands = [&](const Ref<HerpElement>& panel) {
      float seconds = 0;
      for (game.Run(0.1f); panel->IsVisible(); game.Run(0.1f)) seconds += 0.1f;
      return seconds;
    };
    const auto says = [&](std::string_view text) {
      TrackedMessageUtility::PublishAboveHPBar(game.Level(), game.Tank(), text);
      game.Frame();
      return stands(game.Level().GetSingleton<TrackedMessagePoolGUI>()->Owner().FindBelow<HerpElement>());
    };
    EXPECT_LT(says("buddy_cover_me"), 2) << language;
    EXPECT_GT(says("notification_shells_are_kept"), 3.5f) << language;
    const Ref<ErrorPopupGUI> message = game.The<ErrorPopupGUI>().Get<ErrorPopupGUI>();
    SetShowError(World(game.Level()).CreateEntity(),
                 {"", LocalizedText(LocalizationKeys::error_rewarded_video_unavailable).Text()});
    game.Frame();
    EXPECT_GT(stands(message->Herp), 3.9f) << language;
  }
}
