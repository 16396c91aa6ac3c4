#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "components/audio.h"
#include "components/health.h"
#include "components/unit.h"
#include "data/database/entity_utility.h"
#include "data/database/guids.h"
#include "engine/audio.h"
#include "game.h"
#include "game/common/sound_fades.h"

using namespace treadline;

TEST(Sounds, AnEngineFallsSilentWithItsTank) {
  Game game("blocks flat*3\n@20 tank PKW_2\n@26 tank PKW_3\n@32 tank PKW_4\n");
  const auto engines = game.Level().GetEntities().With<AudioComponent>().With<ParentEntityComponent>().AsSet();
  game.Run(2);
  ASSERT_GE(engines.Count(), 4);
  for (const Entity enemy : game.Level().GetEntities().With<EnemyComponent>().With<HPComponent>().AsSet().Buffered())
    SetHP(enemy, {0});
  game.Run(3);
  for (const Entity engine : engines) EXPECT_EQ(GetParentEntity(engine).Parent, game.Tank());
  EXPECT_LE(engines.Count(), 2) << "the player's own, standing and driving";
}

TEST(Sounds, OneThatEndsBeforeItBeganLeavesNothingBehind) {
  Game game("blocks flat\n");
  const Audio& audio = game.engine.Get<Audio>();
  game.Run(1);
  const auto heard = [&] {
    return std::ranges::count_if(audio.HeardNow(), [](const auto& sound) { return sound.clip == "flag-idle"; });
  };
  const auto before = heard();
  for (const bool isFlagged : {true, false}) {
    std::vector<Entity> sounds;
    for (int i = 0; i < 5; ++i) {
      sounds.push_back(EntityUtility::PlayAudio(game.Level(), GUIDConstants::AUDIO__FLAG_IDLE, Vec3(0)));
      if (isFlagged) SetDestroy(sounds.back(), true);
    }
    game.Run(1);
    EXPECT_EQ(heard(), before + (isFlagged ? 0 : 5));
    for (const Entity sound : sounds) sound.Dispose();
    game.Run(1);
    EXPECT_EQ(heard(), before);
  }
}

TEST(Sounds, AVoiceGrowsOutOfSilence) {
  Game game("blocks flat\n");
  Audio& audio = game.engine.Get<Audio>();
  for (const SoundGroup other : {SoundGroup::Music, SoundGroup::Sfx}) audio.SetGroupVolume(other, 0);
  audio.Record();
  FadeIn(EntityUtility::PlayAudio(game.Level(), GUIDConstants::AUDIO__STORY_TEXT_1_A), 0.2f);
  const auto loudest = [&](int frames) {
    float peak = 0;
    for (int i = 0; i < frames; ++i) {
      game.Frame();
      for (const float sample : audio.LastRecorded()) peak = std::max(peak, std::abs(sample));
    }
    return peak;
  };
  const float first = loudest(1), later = loudest(120);
  EXPECT_GT(later, 0.1f);
  EXPECT_LT(first, later / 10);
}
