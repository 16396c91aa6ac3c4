#include "ui/garage/garage.h"

#include <algorithm>
#include <cmath>

#include "components/economy.h"
#include "components/level.h"
#include "components/player.h"
#include "components/records.h"
#include "components/tanks.h"
#include "components/text_keys.h"
#include "components/ui.h"
#include "components/unit.h"
#include "core/ease.h"
#include "data/player/player_levels.h"
#include "data/player/player_world.h"
#include "ecs/hierarchy.h"
#include "ecs/requires_singleton.h"
#include "ecs/system.h"
#include "engine/engine.h"
#include "game/common/core_entity_utility.h"
#include "game/common/level_difficulty.h"
#include "game/common/level_of_scene.h"
#include "game/common/levels.h"
#include "game/common/player_tank.h"
#include "messages/level.h"
#include "messages/screens.h"
#include "presentation/canvases.h"
#include "ui/garage/start_mission.h"
#include "ui/kit/options.h"

namespace treadline {

// ---- the screen and its parts

void GarageGUI::OnCreate(Universe& worlds) {
  UniverseAuthoringBehaviour::OnCreate(worlds);
  const World& level = universe.SimulationWorld;
  entered_ = level.SubscribeWorldComponentAdded<InGarageComponent>(
      [this](const World&, const InGarageComponent&) { OnShow(); });
  left_ = level.SubscribeWorldComponentRemoved<InGarageComponent>(
      [this](const World&, const InGarageComponent&) { OnHide(); });
}

void GarageGUI::OnEntityInitializationCompleted(World level) { HasInGarage(level) ? OnShow() : OnHide(); }

void GarageGUI::OnShow() {
  isLeaving_ = false;
  Owner().SetActive(true);
  for (IGUI* child : Owner().FindAllBelow<IGUI>()) child->OnShow(universe);
  SelectForKeys(First);
}

void GarageGUI::OnHide() {
  for (IGUI* child : Owner().FindAllBelow<IGUI>()) child->OnHide(universe);
  isLeaving_ = true;
}

/// It goes when the last panel has left the screen. Until then keys always have a place: stories, lessons and popups
/// leave none behind.
void GarageGUI::OnFrame() {
  const Object* chosen = Engine::Current().Get<Ui>().Selected();
  if (!isLeaving_ && !(chosen && chosen->ActiveInHierarchy())) SelectForKeys(First);
  const auto isSeen = [](const HerpElement* part) { return part->IsVisible() && part->Owner().ActiveInHierarchy(); };
  if (isLeaving_ && std::ranges::none_of(Owner().FindAllBelow<HerpElement>(), isSeen)) Owner().SetActive(false);
}

void GaragePlayGUI::Created() {
  DrawnWidget::Created();
  button_ = Owner().Find<PlateButton>();
  herp_ = Owner().Find<HerpElement>();
  pulsing_ = button_->Face->Find<UIPulsing>();
}

void GaragePlayGUI::OnShow(Universe& universe) {
  world_ = universe.SimulationWorld;
  DrawnWidget::OnShow(universe);
}

void GaragePlayGUI::OnHide(Universe& universe) {
  if (WidgetEntity() != Entity::Dummy) Hide();
  DrawnWidget::OnHide(universe);
}

void GaragePlayGUI::OnClick() { world_.Publish(ShowStartMissionCommand{}); }

void GaragePlayGUI::Show() {
  pulsing_->SetEnabled(true);
  herp_->Show();
}

void GaragePlayGUI::Hide() { herp_->Hide(); }

void GaragePlayGUI::SetInteractable(bool state) {
  button_->SetInteractable(state);
  pulsing_->SetEnabled(state);
  UnlockText->Owner().SetActive(!state);
}

void GaragePlayGUI::SetCoveredByStartMission(bool isCovered) {
  if (isCovered) return Hide();
  Show();
  pulsing_->SetEnabled(button_->CanInteract());
}

void GarageDropdownGUI::OnLinkEntity(Entity entity) {
  entity_ = entity;
  entity_.Set<GarageDropdownGUI>(Ref<GarageDropdownGUI>(this));
}

bool GarageDropdownGUI::ShouldDisplayWarning() const {
  return std::ranges::any_of(ecs::GetChildren(entity_), [](Entity entry) { return HasDisplayWarning(entry); });
}

float GarageDropdownGUI::SizeOf(size_t buttons) const {
  return static_cast<float>(buttons) * (ContentSize + ItemPadding) - ItemPadding;
}

void GarageDropdownGUI::OpenClose() {
  isOpen_ = !isOpen_;
  Arrow->SetLocalScale({isOpen_ ? -1 : 1, 1, 1});
  WarningSign->SetActive(!isOpen_ && ShouldDisplayWarning());
}

void GarageDropdownGUI::OnFrame() {
  if (framesToCheck_ > 0 && --framesToCheck_ == 0) WarningSign->SetActive(!isOpen_ && ShouldDisplayWarning());
  const float target = isOpen_ ? Duration : 0;
  if (time_ == target) return;
  const float step = Engine::Current().Now().delta;
  time_ = isOpen_ ? std::min(time_ + step, target) : std::max(time_ - step, target);
  const float share = KorvathMathUtil::EaseInOutQuad(0, 1, time_ / Duration);
  ContentArea->SetWidth(std::lerp(SizeOf(1), SizeOf(Children->Children().size()), share));
}

void GarageMapBehaviour::OnUniverseInitializationCompleted(Universe& universe) {
  const LevelOfScene scene(CoreEntityUtility::GetSceneInfoSet(universe.SimulationWorld));
  currentLevel_ = scene.Index + 1;
  if (currentLevel_ > 0) Write();
  language_ = Engine::Current().Get<Localization>().changed.Add([this](const Locale&) { Write(); });
}

void GarageMapBehaviour::Write() {
  Owner().FindBelow<WorldText>()->text.Set(LocalizedText(LocalizationKeys::level).With("0", currentLevel_).Text());
}

void GarageLevelGUI::Build(Object& place, TextKey campaign) {
  GarageLevelGUI& gui = place.Add<GarageLevelGUI>();
  AddPicture(place, "plate", {Middle, {}, {480, 120}}, "ui-panel");
  AddText(place, {TopLeft, {46, -14}, {204, 58}}, TitleStyle(50, 0, Align::Left), campaign);
  Label& number = AddText(place, {BottomLeft, {46, 16}, {226, 40}}, TextStyleOf(34, 0, Align::Left));
  number.text.style.color = Faded;
  gui.Number = number.Owner().Add<LocalizedLabel>();
  for (size_t i = 0; i < gui.Stars.size(); ++i) {
    const float fromRight = 38 + 62 * static_cast<float>(gui.Stars.size() - 1 - i);
    gui.Stars[i] = AddPicture(place, "star", {Right, {-fromRight, 0}, {60, 60}}, "icon-star-empty");
  }
}

void GarageLevelGUI::OnUniverseInitializationCompleted(Universe& universe) {
  const LevelOfScene scene(CoreEntityUtility::GetSceneInfoSet(universe.SimulationWorld));
  Number->Bind(LocalizedText(LocalizationKeys::level).With("0", scene.Index + 1));
  Entity record;
  universe.PlayerWorld.Get<PlayerWorldCache>().TryGetLevel(scene.Campaign, scene.Index, record);
  const int stars = HasStarCount(record) ? GetStarCount(record).Value : 0;
  for (int i = 0; i < stars && i < static_cast<int>(Stars.size()); ++i)
    Stars[static_cast<size_t>(i)]->sprite = InterfaceSprite("icon-star");
}

/// Greys the way into the fight out while the chosen tank is not the player's.
class GaragePlayDisplaySystem final : public ecs::ExecuteSystem {
 public:
  explicit GaragePlayDisplaySystem(Universe& universe)
      : ExecuteSystem(universe.SimulationWorld),
        playerWorld_(universe.PlayerWorld),
        scenes_(CoreEntityUtility::GetSceneInfoSet(world)),
        play_(*this, world) {
    Steps()
        .Any(world.GetEntities().WhenAdded<PlayerComponent>(), &GaragePlayDisplaySystem::Redraw)
        .Any(playerWorld_.GetEntities().WhenAdded<PurchaseDateComponent>().With<TankComponent>(),
             &GaragePlayDisplaySystem::Redraw)
        .Any(playerWorld_.GetEntities().WhenAdded<SelectedComponent>().With<TankComponent>(),
             &GaragePlayDisplaySystem::Redraw)
        .Answer<DrawComponent>(&GaragePlayDisplaySystem::Draw);
  }

 private:
  void Redraw() { play_.Instance()->Redraw(); }
  void Draw(GaragePlayGUI& play) {
    const Entity tank = FindSelectedTank(playerWorld_, LevelOfScene(scenes_).Campaign);
    play.Show();
    play.SetInteractable(HasPurchaseDate(tank));
  }
  World playerWorld_;
  ecs::EntitySet scenes_;
  ecs::RequiresSingleton<GaragePlayGUI> play_;
};
SYSTEM(GaragePlayDisplaySystem)

// ---- how it is laid out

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

/// Opens to the side, where the wall has room.
Object& AddGiftBox(Object& tools) {
  Object& area = AddBox(tools, "gifts", {Left, {}, {GarageDropdownGUI::ContentSize, GarageDropdownGUI::ContentSize}});
  Object& window = AddCover(area, "window", -10);
  window.Add<ScrollView>().horizontal = false;  // it only cuts off
  Object& row = AddRow(window, {TopLeft, {10, -10}}, GarageDropdownGUI::ItemPadding);
  PlateButton& toggle = AddGarageTool(row, "gift box", "glyph-gift");

  EntityAuthoringBehavior& unit = area.Add<EntityAuthoringBehavior>();
  GarageDropdownGUI& dropdown = unit.Listen<GarageDropdownGUI>();
  dropdown.ContentArea = area.Find<UiRect>();
  dropdown.Children = row;
  dropdown.Arrow = AddPicture(*toggle.Face, "arrow", {Right, {-14, 4}, {24, 24}, Middle}, "glyph-next").Owner();
  dropdown.WarningSign = AddBadge(area);
  toggle.clicked.Keep([&dropdown] { dropdown.OpenClose(); });
  return row;
}

}  // namespace

EntityAuthoringBehavior& AddGarageGift(Object& gifts, std::string_view name, std::string_view glyph) {
  EntityAuthoringBehavior& unit = AddGarageTool(gifts, name, glyph).Owner().Add<EntityAuthoringBehavior>();
  unit.ParentEntity = gifts.FindAbove<EntityAuthoringBehavior>();
  return unit;
}

Object& AddOwnedSign(Object& parent, const Spot& spot) {
  Image& sign = AddPicture(parent, "owned", spot, "glyph-check");
  sign.color = Better;
  return sign.Owner();
}

PlateButton& AddGarageTool(Object& tools, std::string_view name, std::string_view glyph) {
  return AddPlateButton(tools, name, {Left, {}, {116, 116}}, Plate::Steel, glyph);
}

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

// ---- how hard the next level is

class GarageLevelDifficultyDisplaySystem final : public ecs::ExecuteSystem {
 public:
  explicit GarageLevelDifficultyDisplaySystem(Universe& universe)
      : ExecuteSystem(universe.SimulationWorld),
        playerWorld_(universe.PlayerWorld),
        scenes_(CoreEntityUtility::GetSceneInfoSet(world)),
        panels_(world.GetEntities().With<StartMissionGUI>().AsSet()),
        play_(*this, world),
        changed_(std::make_shared<ecs::ExecutionTrigger>()) {
    Steps()
        .When(play_.GenerateAddedCallback(), &GarageLevelDifficultyDisplaySystem::Draw)
        .When(changed_, &GarageLevelDifficultyDisplaySystem::Draw)
        .Any(playerWorld_.GetEntities().WhenAdded<SelectedComponent>(), &GarageLevelDifficultyDisplaySystem::Draw);
    language_ = Engine::Current().Get<Localization>().changed.Add(
        [changed = changed_](const Locale&) { changed->IsTriggered = true; });
  }

 private:
  void Draw() {
    const auto difficulty = LevelDifficultyUtility::TryGetSceneDifficulty(playerWorld_, scenes_);
    const auto write = [&](const Ref<Label>& label) {
      label->Owner().SetActive(difficulty.has_value());
      if (!difficulty) return;
      label->text.Set(LevelDifficultyUtility::Label(*difficulty));
      label->text.style.color = LevelDifficultyUtility::Color(*difficulty);
    };
    write(play_.Instance()->DifficultyText);
    play_.Instance()->DifficultyText->Owner().Parent()->SetActive(difficulty.has_value());
    for (const Entity panel : panels_) write(panel.Get<StartMissionGUI>()->DifficultyText);
  }
  World playerWorld_;
  ecs::EntitySet scenes_, panels_;
  ecs::RequiresSingleton<GaragePlayGUI> play_;
  std::shared_ptr<ecs::ExecutionTrigger> changed_;
  Signal<const Locale&>::Connection language_;
};
SYSTEM(GarageLevelDifficultyDisplaySystem)

}  // namespace treadline
