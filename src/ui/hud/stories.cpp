#include <array>
#include <chrono>
#include <vector>

#include "components/app.h"
#include "components/level.h"
#include "components/player.h"
#include "components/records.h"
#include "components/text_keys.h"
#include "components/unit.h"
#include "core/random.h"
#include "data/database/stories.h"
#include "data/player/player_world.h"
#include "ecs/system.h"
#include "engine/engine.h"
#include "game/common/core_entity_utility.h"
#include "game/common/levels.h"
#include "messages/combat.h"
#include "messages/level.h"
#include "ui/hud/story_gui.h"

// The commanders speak before and after certain levels, after victories that deserve it, to whoever loses again and
// again, and when a campaign opens.

namespace treadline {

namespace {

/// Waits in the level's loop until those with a lower order are done.
void Queue(World world, const auto& story, int order) {
  const Entity payload = world.CreateEntity();
  payload.Disable();
  payload.Set(story);
  SetGameplayLoopDecorator(world.CreateEntity(), {payload, order});
}

struct SceneInfo {
  CampaignTypeEnum campaign{};
  int level = -1;
};
SceneInfo InfoOf(const ecs::EntitySet& scenes) {
  const Entity scene = scenes.IsEmpty() ? Entity::Dummy : scenes.GetFirstEntity();
  return {HasCampaignType(scene) ? GetCampaignType(scene).Value : CampaignTypeEnum::None,
          HasLevelIndex(scene) ? GetLevelIndex(scene).Value : -1};
}

}  // namespace

class StorySystem final : public ecs::ExecuteSystem {
 public:
  explicit StorySystem(Universe& universe)
      : ExecuteSystem(universe.SimulationWorld),
        scenes_(CoreEntityUtility::GetSceneInfoSet(world)),
        stories_(Engine::Current().Get<Assets>().Settings<StorySettings>().Stories) {
    Steps()
        .EachBuffered(world.GetEntities().WhenAdded<LevelIndexComponent>(), &StorySystem::OnLevel)
        .EachBuffered(world.GetEntities().WhenAdded<SingleStory>().WhenChanged<SingleStory>(), &StorySystem::OnSingle)
        .EachBuffered(world.GetEntities().WhenAdded<Story>().WhenChanged<Story>(), &StorySystem::OnStory)
        .EachBuffered(world.GetEntities().WhenAdded<StoryComponent>().WhenChanged<StoryComponent>(),
                      &StorySystem::OnLevelStory)
        .Signal<LevelCompletedMessage>(&StorySystem::OnCompleted);
  }

 private:
  static constexpr int FirstOrder = -1000;

  void OnLevel(Entity) {
    // Who begins again has heard it, and who was sent here by a command wants to drive.
    const SharedText before = HasPreviousScene(world) ? GetPreviousScene(world).Value : SharedText();
    const bool isRestart = HasCurrentScene(world) && before == GetCurrentScene(world).Value;
    if (!isRestart && !before.View().empty()) QueueStories(StoryLocationType::BeforeLevel);
  }
  void OnCompleted() { QueueStories(StoryLocationType::AfterLevel); }

  void QueueStories(StoryLocationType moment) {
    const SceneInfo scene = InfoOf(scenes_);
    for (size_t i = 0; i < stories_.size(); ++i) {
      const Story& story = stories_[i];
      if (story.Level != scene.level || story.Campaign != scene.campaign || story.LocationType != moment) continue;
      Queue(world, StoryComponent{static_cast<int>(i)}, FirstOrder + static_cast<int>(i));
    }
  }

  void OnSingle(Entity entity) {
    const SingleStory story = entity.Get<SingleStory>();
    Show(entity, {{story.Text.empty() ? story.Localizations.Text() : story.Text, story.AudioDialogue}});
  }
  void OnStory(Entity entity) { Show(entity, PagesOf(entity.Get<Story>())); }
  void OnLevelStory(Entity entity) {
    const auto at = static_cast<size_t>(GetStory(entity).Value);
    Show(entity, at < stories_.size() ? PagesOf(stories_[at]) : std::vector<StoryGUI::Page>());
  }

  static std::vector<StoryGUI::Page> PagesOf(const Story& story) {
    std::vector<StoryGUI::Page> pages;
    for (size_t i = 0; i < story.Localizations.size(); ++i)
      pages.push_back({story.Localizations[i].Text(), i < story.AudioDialogues.size() ? story.AudioDialogues[i] : -1});
    return pages;
  }

  /// What cannot be told ends at once, so that the level goes on.
  void Show(Entity entity, std::vector<StoryGUI::Page> pages) {
    if (!entity.IsEnabled()) return;
    const auto& characters = Engine::Current().Get<Assets>().Settings<StoryCharacters>();
    const StoryCharacter* speaker = characters.Find(InfoOf(scenes_).campaign);
    if (!speaker || pages.empty() || !world.HasSingleton<StoryGUI>()) return SetDestroy(entity, true);
    world.GetSingleton<StoryGUI>()->Show(entity, std::move(pages), *speaker);
  }

  ecs::EntitySet scenes_;
  const std::vector<Story>& stories_;
};
SYSTEM(StorySystem)

namespace {

struct Tip {
  TextKey Localization;
  std::array<int, 5> AudioGUID;  // by campaign
};
namespace texts = LocalizationKeys;
constexpr std::array VictoryTips{Tip{texts::victory_double_up, {1039, 1043, 1040, 1042, 1041}},
                                 Tip{texts::victory_that_was_close, {1049, 1053, 1050, 1052, 1051}},
                                 Tip{texts::victory_amazing_commander, {1034, 1038, 1035, 1037, 1036}},
                                 Tip{texts::victory_proud, {1044, 1048, 1045, 1047, 1046}},
                                 Tip{texts::victory_what_a_win, {1054, 1058, 1055, 1057, 1056}}};
constexpr std::array DeathTips{Tip{texts::tip_more_speed, {1024, 1028, 1025, 1027, 1026}},
                               Tip{texts::tip_different_ammunition, {1014, 1018, 1015, 1017, 1016}},
                               Tip{texts::tip_try_some_upgrades, {1029, 1033, 1030, 1032, 1031}},
                               Tip{texts::tip_dont_give_up, {1019, 1023, 1020, 1022, 1021}}};

/// Each is heard once before any is repeated.
const Tip& Choose(std::span<const Tip> tips, int& heard) {
  std::vector<int> left;
  const auto collect = [&] {
    for (int i = 0; i < static_cast<int>(tips.size()); ++i)
      if (!(heard & 1 << i)) left.push_back(i);
  };
  collect();
  if (left.empty()) heard = 0, collect();
  const int chosen = left[static_cast<size_t>(Engine::Current().Get<Random>().Index(0, static_cast<int>(left.size())))];
  heard |= 1 << chosen;
  return tips[static_cast<size_t>(chosen)];
}

SingleStory Told(const Tip& tip, CampaignTypeEnum campaign) {
  SingleStory story;
  story.Campaign = campaign;
  story.Localizations = LocalizedText(tip.Localization);
  story.AudioDialogue = tip.AudioGUID[static_cast<size_t>(std::max(KorvathUtility::CampaignIndex(campaign), 0))];
  return story;
}

}  // namespace

class TipSystem final : public ecs::ExecuteSystem {
 public:
  explicit TipSystem(Universe& universe)
      : ExecuteSystem(universe.SimulationWorld),
        playerWorld_(universe.PlayerWorld),
        scenes_(CoreEntityUtility::GetSceneInfoSet(world)) {
    Steps().Signal<LevelCompletedMessage>(&TipSystem::OnVictory).Signal<OnPlayerDiedMessage>(&TipSystem::OnDefeat);
  }
  ~TipSystem() override { leaving_.Cancel(); }

 private:
  static constexpr int VICTORY_TIP_DECORATOR_ORDER = -500;
  static constexpr std::array VictoryLevels{7, 13, 18, 23, 29, 34, 43};

  Entity Player() const { return playerWorld_.Get<PlayerWorldCache>().PlayerEntity; }

  void OnVictory() {
    const SceneInfo scene = InfoOf(scenes_);
    const Entity player = Player();
    if (scene.campaign != CampaignTypeEnum::Ardennek || !player.IsAlive()) return;
    if (std::ranges::find(VictoryLevels, scene.level) == VictoryLevels.end()) return;
    VictoryTipComponent heard = HasVictoryTip(player) ? GetVictoryTip(player) : VictoryTipComponent{0, scene.campaign};
    const Tip& tip = Choose(VictoryTips, heard.Flag);
    SetVictoryTip(player, heard);
    Queue(world, Told(tip, scene.campaign), VICTORY_TIP_DECORATOR_ORDER);
  }

  void OnDefeat() {
    const SceneInfo scene = InfoOf(scenes_);
    const Entity player = Player();
    if (scene.level < 0 || !player.IsAlive()) return;
    DeathTipComponent heard =
        HasDeathTip(player) ? GetDeathTip(player) : DeathTipComponent{0, CampaignTypeEnum::Ardennek, 0};
    constexpr int Never = 2, Always = 5;
    ++heard.Counter;
    const bool isDue = heard.Counter >= Always || (heard.Counter > Never && Engine::Current().Get<Random>().Unit() > 0.5f);
    if (isDue) {
      heard.Counter = 0;
      Detach(TellLater(Told(Choose(DeathTips, heard.Flag), scene.campaign)), "tip");
    }
    SetDeathTip(player, heard);
  }

  Task<> TellLater(SingleStory story) {
    World told = world;
    const CancelToken leaving = leaving_.Token();
    if (!co_await Delay(std::chrono::milliseconds(1000), Clock::Game, leaving)) co_return;
    told.CreateEntity().Set(story);
  }

  World playerWorld_;
  ecs::EntitySet scenes_;
  CancelSource leaving_;
};
SYSTEM(TipSystem)

/// Tells of each campaign that the player's stars have opened, once.
class CampaignUnlockNotificationSystem final : public ecs::ExecuteSystem {
 public:
  explicit CampaignUnlockNotificationSystem(Universe& universe)
      : ExecuteSystem(universe.SimulationWorld),
        playerWorld_(universe.PlayerWorld),
        scenes_(CoreEntityUtility::GetSceneInfoSet(world)) {
    Steps().Signal<LevelCompletedMessage>(&CampaignUnlockNotificationSystem::OnVictory);
  }

 private:
  static constexpr int CAMPAIGN_UNLOCK_DECORATOR_ORDER = -400, Grandfathered = 0;

  void OnVictory() {
    constexpr std::array Names{texts::main_menu_campaign_1, texts::main_menu_campaign_2, texts::main_menu_campaign_3,
                               texts::main_menu_campaign_4, texts::main_menu_campaign_5};
    const SceneInfo scene = InfoOf(scenes_);
    const PlayerWorldCache& player = playerWorld_.Get<PlayerWorldCache>();
    if (world.HasSingleton<DevLevelComponent>() || scene.campaign == CampaignTypeEnum::None) return;
    if (!player.PlayerEntity.IsAlive() || player.HasNotificationSeen(Grandfathered)) return;
    for (int i = 1; i < KorvathUtility::CampaignCount; ++i) {
      if (player.GetTotalStars() < KorvathUtility::CampaignRequiredStars(i) || player.HasNotificationSeen(i)) continue;
      const Entity seen = playerWorld_.CreateEntity();
      SetGUID(seen, {player.GetNextGUID()});
      SetParentGUID(seen, {GetGUID(player.PlayerEntity).Value});
      SetNotificationSeen(seen, {i});
      SingleStory notice;
      notice.Campaign = scene.campaign;
      notice.AudioDialogue = -1;
      const std::string name = LocalizedText(Names[static_cast<size_t>(i)]).Text();
      notice.Text = LocalizedText(texts::notification_campaign_unlocked).With("0", name).Text();
      Queue(world, notice, CAMPAIGN_UNLOCK_DECORATOR_ORDER + i);
    }
  }

  World playerWorld_;
  ecs::EntitySet scenes_;
};
SYSTEM(CampaignUnlockNotificationSystem)

}  // namespace treadline
