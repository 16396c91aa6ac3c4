#include "ui/garage/garage_screen.h"

#include "components/text_keys.h"
#include "data/player/player_levels.h"
#include "data/player/player_world.h"
#include "game/common/core_entity_utility.h"
#include "game/common/level_of_scene.h"
#include "game/common/levels.h"
#include "messages/level.h"
#include "messages/screens.h"
#include "presentation/canvases.h"
#include "ui/garage/gift_box.h"
#include "ui/shared/options.h"

namespace treadline {

namespace {

template <class Side>
Object& AddSide(Object& screen, const char* name, ShowDirection from) {
  Object& side = AddCover(screen, name);
  side.Add<HerpElement>().Direction = from;
  side.Add<HerpKorvathBridge>();
  side.Add<Side>();
  return side;
}

/// Back to the campaign's map, or to the menu while the map would lead right here again.
void AddBackButton(Object& header) {
  class Leaves final : public UniverseAuthoringBehaviour {
   public:
    void Created() override {
      Owner().Find<Button>()->clicked.Keep([this] { Leave(); });
    }

   private:
    void Leave() {
      Entity first;
      const bool hasMap =
          universe.PlayerWorld.Get<PlayerWorldCache>().TryGetLevel(CampaignTypeEnum::Ardennek, 0, first) &&
          PlayerLevelUtility::IsCompleted(first);
      const LevelOfScene scene(CoreEntityUtility::GetSceneInfoSet(universe.SimulationWorld));
      if (hasMap)
        universe.SimulationWorld.Publish(GotoMapCommand{KorvathUtility::CampaignIndex(scene.Campaign)});
      else
        universe.SimulationWorld.Publish(GotoMenuCommand{});
    }
  };
  AddPlateButton(header, "back", {TopLeft, {36, -30}, {116, 116}}, Plate::Steel, "glyph-back").Owner().Add<Leaves>();
}

GaragePlayGUI& AddPlay(Object& screen) {
  PlateButton& button = AddPlateButton(screen, "play", {BottomRight, {-40, 36}, {480, 160}}, Plate::Action);
  Object& object = button.Owner();
  object.Add<HerpElement>().Direction = ShowDirection::Down;
  UIPulsing& pulsing = button.Face->Add<UIPulsing>();
  pulsing.Amp = 0.02f;
  pulsing.Speed = 2;
  GaragePlayGUI& play = object.Add<GaragePlayGUI>();
  AddText(*button.Face, {Middle, {0, 24}, {440, 100}}, TitleStyle(82, 8), LocalizationKeys::play);
  Object& difficulty = AddPicture(*button.Face, "difficulty", {Bottom, {0, 18}, {240, 46}}, "ui-pill").Owner();
  play.DifficultyText = AddText(difficulty, {Middle, {0, -1}, {220, 44}}, TitleStyle(38));
  play.UnlockText =
      AddText(object, {Top, {0, 50}, {480, 44}}, TextStyleOf(32, 7), LocalizationKeys::unlock_tank_to_play);
  return play;
}

}  // namespace

GarageScreen BuildGarageScreen(Object& canvas) {
  Object& safe = AddCover(canvas, "safe area");
  safe.Add<SafeAreaBehaviour>();
  Object& screen = AddCover(safe, "garage");
  Object& left = AddSide<GarageLeftGUI>(screen, "left", ShowDirection::Left);
  Object& right = AddSide<GarageRightGUI>(screen, "right", ShowDirection::Right);
  Object& header = AddCover(screen, "header");
  header.Add<HerpElement>().Direction = ShowDirection::Up;
  header.Add<HerpKorvathBridge>();
  AddBackButton(header);
  Object& counters = AddRow(header, {TopRight, {-40, -36}, {0, 78}}, 14);
  header.Add<GarageHeaderGUI>().Content = counters.Find<UiRect>();

  Object& tools = AddColumn(left, {TopLeft, {36, -176}}, 18);
  AddGarageTool(tools, "options", "glyph-options").Owner().Add<OptionsButton>();
  Object& gifts = AddGiftBox(tools);
  screen.Add<GarageGUI>().First = AddPlay(screen).Owner().Find<PlateButton>();
  return {.Title = AddBox(header, "title", {TopLeft, {176, -30}, {490, 116}}),
          .Counters = counters,
          .Tools = tools,
          .Gifts = gifts,
          .Upgrades = AddBox(left, "upgrades", {BottomLeft, {36, 32}, {1260, 304}}),
          .Tanks = AddBox(right, "tanks", {TopRight, {-40, -142}, {330, 562}}),
          .Purchase = AddBox(right, "purchase", {BottomRight, {-40, 250}, {480, 112}}),
          .Level = AddBox(right, "level", {BottomRight, {-40, 212}, {480, 120}}),
          .Floor = left,
          .Popups = AddCover(safe, "popups")};
}

}  // namespace treadline
