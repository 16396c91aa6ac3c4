#include "ui/garage/start_mission.h"

#include "components/app.h"
#include "components/camera.h"
#include "components/economy.h"
#include "components/level.h"
#include "components/motion.h"
#include "components/records.h"
#include "components/text_keys.h"
#include "components/ui.h"
#include "components/unit.h"
#include "data/database/stories.h"
#include "data/player/player_world.h"
#include "ecs/requires_singleton.h"
#include "ecs/system.h"
#include "engine/engine.h"
#include "engine/input.h"
#include "game/common/ammo_cost.h"
#include "game/common/core_entity_utility.h"
#include "game/common/fuel.h"
#include "game/common/ground.h"
#include "game/common/holdings.h"
#include "game/common/level_of_scene.h"
#include "game/common/levels.h"
#include "game/common/player_tank.h"
#include "messages/level.h"
#include "messages/screens.h"
#include "ui/garage/garage.h"
#include "ui/garage/garage_tanks.h"
#include "ui/kit/counters.h"

namespace treadline {

namespace {

constexpr Color Short{1, .25f, .2f, 1};

}  // namespace

// ---- shells

void BulletDisplayGUI::Created() {
  DrawnWidget::Created();
  defaultColor_ = Text->text.style.color;
}

void BulletDisplayGUI::Warn(bool warns) {
  Text->text.style.color = warns ? Short : defaultColor_;
  if (warns) PlusButton->Owner().GetOrAdd<UIPulsing>();
  if (auto* pulsing = PlusButton->Owner().Find<UIPulsing>()) pulsing->SetEnabled(warns);
}
void BulletDisplayGUI::SetWarning() { Warn(true); }
void BulletDisplayGUI::RemoveWarning() { Warn(false); }

BulletDisplayGUI& AddBulletDisplay(Object& parent, const Spot& spot, BulletTypeEnum type, std::string_view icon) {
  const Counter counter = AddCounter(parent, spot, icon);
  Object& object = counter.Tap->Owner();
  const float height = spot.Size.y;
  Object& plus = AddPicture(object, "plus", {Right, {height * .1f, 0}, Vec2(height * .9f)}, "ui-button-buy").Owner();
  AddPicture(plus, "sign", {Middle, {0, 3}, Vec2(height * .56f)}, "glyph-plus");
  BulletDisplayGUI& display = object.Add<BulletDisplayGUI>(type);
  display.PlusButton = plus.Find<UiRect>();
  display.Text = counter.Text;
  display.Text->Owner().Find<UiRect>()->position.x = -height * 1.05f;
  display.Text->Owner().Find<UiRect>()->sizeDelta.x -= height * .7f;
  return display;
}

// ---- the price of a run

void TankRunCostGUI::SetCosts(int ammoCost, int fuelCost, bool hasFuel) {
  AmmoEntry->text.Set(std::to_string(ammoCost));
  FuelEntry->text.Set(std::to_string(fuelCost));
  FuelEntry->text.style.color = hasFuel ? Paper : Short;
}

void TankRunCostGroundPin::PinTo(Ref<Camera> camera, Vec3 anchor) {
  worldCamera_ = camera;
  worldAnchor_ = anchor;
}

void TankRunCostGroundPin::OnLate() {
  auto* herp = Owner().Find<HerpElement>();
  if (!worldCamera_ || !herp->IsVisible()) return;
  const Vec3 seen = worldCamera_->ToScreen(worldAnchor_ + WorldAnchorOffset);
  const UiRect& parent = *Owner().Parent()->Find<UiRect>();
  const std::optional<Vec2> place = parent.FromScreen(Vec2(seen));
  if (seen.z <= 0 || !place) return;
  UiRect& rect = *Owner().Find<UiRect>();
  const Rect room = parent.Local();
  const float anchor = room.min.y + room.size.y * std::clamp(rect.anchorMin.y, 0.0f, 1.0f);
  const float rise = place->y - anchor - herp->VisiblePosition.y;
  herp->VisiblePosition.y += rise;
  rect.position.y += rise;
}

namespace {

void AddRunCost(Object& row, float size) {
  TankRunCostGUI& cost = row.Add<TankRunCostGUI>();
  cost.FuelEntry = AddAmount(row, {Middle}, "icon-fuel", size, 6).Text;
  cost.AmmoEntry = AddAmount(row, {Middle}, "icon-ammo-he", size, 6).Text;
}

}  // namespace

void AddRunCostPin(Object& floor) {
  Object& pin = AddPicture(floor, "run cost", {BottomLeft, {172, 0}, {252, 66}}, "ui-pill").Owner();
  pin.Add<HerpElement>().Direction = ShowDirection::Fade;
  pin.Add<HerpKorvathBridge>();
  pin.Add<TankRunCostGroundPin>();
  AddRunCost(AddRow(pin, {Middle, {}, {0, 66}}, 24), 44);
}

class TankRunCostDisplaySystem final : public ecs::ExecuteSystem {
 public:
  explicit TankRunCostDisplaySystem(Universe& universe)
      : ExecuteSystem(universe.SimulationWorld),
        playerWorld_(universe.PlayerWorld),
        scenes_(CoreEntityUtility::GetSceneInfoSet(world)),
        labels_(world.GetEntities().With<TankRunCostGUI>().AsSet()),
        pins_(world.GetEntities().With<TankRunCostGroundPin>().AsSet()),
        players_(world.GetEntities().With<PlayerComponent>().With<TransformComponent>().AsSet()),
        cameras_(world.GetEntities().With<CameraComponent>().With<CameraObjectComponent>().AsSet()) {
    Steps()
        .Any(world.GetEntities().WhenAdded<PlayerComponent>(), &TankRunCostDisplaySystem::Redraw)
        .Any(playerWorld_.GetEntities().With<CurrencyTypeComponent>().WhenChanged<AmountComponent>(),
             &TankRunCostDisplaySystem::Redraw)
        .Answer<DrawComponent>(&TankRunCostDisplaySystem::Draw);
  }

 private:
  void Redraw() {
    for (const Entity label : labels_) SetDraw(label, true);
    for (const Entity pin : pins_) PinToGround(*pin.Get<TankRunCostGroundPin>());
  }

  void PinToGround(TankRunCostGroundPin& pin) {
    constexpr float GROUND_PROBE_HEIGHT = 5;
    if (players_.IsEmpty() || cameras_.IsEmpty()) return;
    const Vec3 tank = GetTransform(players_.GetFirstEntity()).Value->Position();
    const auto ground = GroundBelow({tank.x, tank.y + GROUND_PROBE_HEIGHT});
    if (ground) pin.PinTo(GetCameraObject(cameras_.GetFirstEntity()).Value, Vec3(ground->point, 0));
  }

  void Draw(TankRunCostGUI& label) {
    const Entity tank = FindSelectedTank(playerWorld_, LevelOfScene(scenes_).Campaign);
    if (!HasDatabaseEntity(tank)) return;
    const Entity model = GetDatabaseEntity(tank).Value;
    const int fuel = FuelUtility::GetFuelCost(model);
    label.SetCosts(AmmoCostUtility::GetAmmoCost(model), fuel, FuelUtility::HasEnoughFuel(playerWorld_, fuel));
  }
  World playerWorld_;
  ecs::EntitySet scenes_, labels_, pins_, players_, cameras_;
};
SYSTEM(TankRunCostDisplaySystem)

// ---- the panel

void StartMissionGUI::Build(Object& popups) {
  auto [gui, panel] = AddPopupScreen<StartMissionGUI>(popups, {1060, 640}, LocalizationKeys::start_mission);
  gui.TankImage = AddPicture(panel, "tank", {TopLeft, {16, -62}, {580, 290}}, "");
  gui.DifficultyText = AddText(panel, {TopLeft, {56, -352}, {500, 60}}, TitleStyle(56, 6));

  AddRunCost(AddRow(panel, {BottomLeft, {72, 66}, {0, 90}}, 44), 72);

  Object& ammo = AddColumn(panel, {TopRight, {-56, -110}}, 18);
  gui.AmmoRow = ammo;
  const auto add = [&](BulletTypeEnum type, const char* icon, Ref<Label>& shots) {
    Object& row = AddBox(ammo, "shells", {Middle, {}, {400, 140}});
    BulletDisplayGUI& display = AddBulletDisplay(row, {Top, {}, {400, 84}}, type, icon);
    shots = AddText(row, {Bottom, {}, {400, 46}}, TextStyleOf(34));
    shots->text.style.color = Faded;
    return Ref<BulletDisplayGUI>(display);
  };
  gui.Normal = add(BulletTypeEnum::Normal, "icon-ammo-he", gui.NormalShotsText);
  gui.Armor = add(BulletTypeEnum::ArmorPiercer, "icon-ammo-ap", gui.ArmorShotsText);

  PlateButton& start =
      AddPlateButton(panel, "start", {BottomRight, {-52, 44}, {480, 140}}, Plate::Action, LocalizationKeys::play);
  gui.StartButton = start;
  gui.StartButtonPulsing = start.Face->Add<UIPulsing>();
  gui.StartButtonPulsing->Amp = 0.02f;
  start.clicked.Keep([&gui] { gui.OnStartButton(); });
  gui.First = start;
}

void StartMissionGUI::SetStartBlocked(bool isBlocked) {
  SetPlate(*StartButton, isBlocked ? Plate::Grey : Plate::Action);
  StartButtonPulsing->SetEnabled(!isBlocked);
}

void StartMissionGUI::OnCloseButton() { worlds.SimulationWorld.Publish(HideStartMissionCommand{}); }

void StartMissionGUI::OnStartButton() {
  const Entity player = worlds.PlayerWorld.Get<PlayerWorldCache>().PlayerEntity;
  if (HasOutOfAmmo(player)) {
    SetOutOfAmmoWarning(player, false);  // it speaks each time
    return SetOutOfAmmoWarning(player, true);
  }
  if (HasLowOnAmmo(player) && !HasLowOnAmmoWarning(player)) return SetLowOnAmmoWarning(player, true);
  const auto fuel = FuelRunUtility::TryGetRunFuelCost(worlds);
  if (!fuel || FuelUtility::HasEnoughFuel(worlds.PlayerWorld, *fuel))
    return worlds.SimulationWorld.Publish(PlayCommand{});
  SetNotEnoughFuelWarning(player, false);
  SetNotEnoughFuelWarning(player, true);
}

class StartMissionDisplaySystem final : public ecs::ExecuteSystem {
 public:
  explicit StartMissionDisplaySystem(Universe& universe)
      : ExecuteSystem(universe.SimulationWorld),
        worlds_(universe),
        rows_(world.GetEntities().With<BulletDisplayGUI>().AsSet()),
        play_(world.GetEntities().With<GaragePlayGUI>().AsSet()),
        fuel_(world.GetEntities().With<FuelDisplayGUI>().AsSet()),
        panel_(*this, world) {
    using Self = StartMissionDisplaySystem;
    const auto records = [&] { return universe.PlayerWorld.GetEntities(); };
    Steps()
        .When(world.GetTrigger<InGarageComponent>().WhenRemoved(), &Self::Close)
        .Signal<HideStartMissionCommand>(&Self::Close)
        .Any(records().With<BulletTypeComponent>().WhenChanged<AmountComponent>(), &Self::Refresh)
        .Any(records().With<CurrencyTypeComponent>().WhenChanged<AmountComponent>(), &Self::Refresh)
        .Any(records().WhenAdded<OutOfAmmoComponent>(), &Self::Refresh)
        .Any(records().WhenRemoved<OutOfAmmoComponent>(), &Self::Refresh)
        .Signal<ShowStartMissionCommand>(&Self::Open);
  }

 private:
  void OnUpdate() override {
    ExecuteSystem::OnUpdate();
    if (!isOffered_ && HasInGarage(world)) OfferNextFight();
  }

  /// After a victory the way leads straight on: the workshop is seen for a moment, then the panel opens by itself,
  /// unless the player has found something else to do there.
  void OfferNextFight() {
    constexpr float Moment = 1;
    const bool isTold = world.HasSingleton<Story>() || world.HasSingleton<SingleStory>() ||
                        world.HasSingleton<StoryComponent>() || world.HasSingleton<TutorialComponent>();
    if (isTold) return;
    seconds_ += GetDeltaTime(world).Unscaled;
    const bool isBusy = PopupGUI::IsAnyOpen() || Engine::Current().Get<Input>().AnythingPressedNow();
    isOffered_ = seconds_ > Moment || isBusy;
    if (!isOffered_ || isBusy) return;
    const LevelOfScene scene(CoreEntityUtility::GetSceneInfoSet(world));
    const bool comesFromVictory =
        HasPreviousScene(world) && scene.Index > 0 &&
        GetPreviousScene(world).Value.View() == KorvathUtility::LevelScene(scene.Campaign, scene.Index - 1);
    if (comesFromVictory && HasPurchaseDate(FindSelectedTank(worlds_.PlayerWorld, scene.Campaign))) Open();
  }

  Entity Player() const { return worlds_.PlayerWorld.Get<PlayerWorldCache>().PlayerEntity; }

  void CoverPlay(bool isCovered) {
    for (const Entity play : play_) play.Get<GaragePlayGUI>()->SetCoveredByStartMission(isCovered);
  }

  void WarnOfFuel(bool isShort) {
    for (const Entity counter : fuel_) counter.Get<FuelDisplayGUI>()->SetWarning(isShort);
  }

  void Open() {
    StartMissionGUI& panel = *panel_.Instance();
    panel.Normal->Owner().Parent()->SetActive(FindShells(worlds_.PlayerWorld, BulletTypeEnum::Normal).IsAlive());
    panel.Armor->Owner().Parent()->SetActive(FindShells(worlds_.PlayerWorld, BulletTypeEnum::ArmorPiercer).IsAlive());
    for (const Entity row : rows_) SetDraw(row, true);
    if (world.HasSingleton<TankPresentationGUI>())
      panel.TankImage->texture = world.GetSingleton<TankPresentationGUI>()->SelectedTankTexture;
    panel.TankImage->Owner().SetActive(panel.TankImage->texture != nullptr);
    panel.Open();
    CoverPlay(true);
    Refresh();
  }

  void Close() {
    StartMissionGUI& panel = *panel_.Instance();
    if (!panel.IsOpen()) return;
    panel.Armor->RemoveWarning();
    WarnOfFuel(false);
    panel.Close();
    if (HasInGarage(world)) CoverPlay(false);
  }

  void Refresh() {
    StartMissionGUI& panel = *panel_.Instance();
    if (!panel.IsOpen()) return;
    const Entity player = Player();
    const bool isOut = HasOutOfAmmo(player);
    const auto fuel = FuelRunUtility::TryGetRunFuelCost(worlds_);
    const bool isFuelShort = fuel && !FuelUtility::HasEnoughFuel(worlds_.PlayerWorld, *fuel);
    panel.SetStartBlocked(isOut || isFuelShort);
    isOut ? panel.Armor->SetWarning() : panel.Armor->RemoveWarning();
    WarnOfFuel(isFuelShort);
    const int cost = AmmoCostUtility::GetActiveAmmoCost(player);
    const auto write = [&](const Ref<Label>& label, BulletTypeEnum type) {
      const Entity shells = FindShells(worlds_.PlayerWorld, type);
      if (!HasAmount(shells)) return;
      const int shots = AmmoCostUtility::GetUsableShots(GetAmount(shells).Value, cost);
      label->text.Set(LocalizedText(LocalizationKeys::start_mission_ammo_shots).With("0", shots).Text());
    };
    write(panel.NormalShotsText, BulletTypeEnum::Normal);
    write(panel.ArmorShotsText, BulletTypeEnum::ArmorPiercer);
  }

  Universe worlds_;
  float seconds_ = 0;
  bool isOffered_ = false;
  ecs::EntitySet rows_, play_, fuel_;
  ecs::RequiresSingleton<StartMissionGUI> panel_;
};
SYSTEM(StartMissionDisplaySystem)

// ---- why it can't begin

/// A commander says one line when the player's record gets a flag.
template <class Warning>
class GarageNotificationSystem : public ecs::ExecuteSystem {
 public:
  explicit GarageNotificationSystem(Universe& universe) : ExecuteSystem(universe.SimulationWorld), worlds_(universe) {
    Steps().Each(universe.PlayerWorld.GetEntities().WhenAdded<Warning>(),
                 &GarageNotificationSystem::UpdateInGarageEntity);
  }

 protected:
  virtual void UpdateInGarageEntity(Entity player) = 0;
  /// Answers with the story, which lives until it was read.
  Entity Say(LocalizedText line) {
    Story story;
    story.Campaign = CampaignTypeEnum::Ardennek;
    story.AudioDialogues = {-1};
    story.Localizations = {std::move(line)};
    const Entity told = world.CreateEntity();
    told.Set(story);
    return told;
  }
  Universe worlds_;
};

class OutOfAmmoNotificationSystem final : public GarageNotificationSystem<OutOfAmmoWarningComponent> {
 public:
  using GarageNotificationSystem::GarageNotificationSystem;

 private:
  void UpdateInGarageEntity(Entity) override { Say(LocalizedText(LocalizationKeys::out_of_ammo_warning)); }
};
SYSTEM(OutOfAmmoNotificationSystem)

class LowOnAmmoNotificationSystem final : public GarageNotificationSystem<LowOnAmmoWarningComponent> {
 public:
  using GarageNotificationSystem::GarageNotificationSystem;

 private:
  void UpdateInGarageEntity(Entity) override { Say(LocalizedText(LocalizationKeys::refill_warning)); }
};
SYSTEM(LowOnAmmoNotificationSystem)

/// After the line the shop opens where fuel is sold.
class NotEnoughFuelNotificationSystem final : public GarageNotificationSystem<NotEnoughFuelWarningComponent> {
 public:
  using GarageNotificationSystem::GarageNotificationSystem;

 private:
  void UpdateInGarageEntity(Entity) override {
    const auto cost = FuelRunUtility::TryGetRunFuelCost(worlds_);
    if (!cost) return;
    told_ = Say(LocalizedText(LocalizationKeys::not_enough_fuel_warning)
                    .With("required_fuel", *cost)
                    .With("current_fuel", FuelUtility::GetFuelAmount(worlds_.PlayerWorld)));
    isTold_ = true;
  }

  void OnUpdate() override {
    ExecuteSystem::OnUpdate();
    if (!isTold_ || told_.IsAlive()) return;
    isTold_ = false;
    if (HasInGarage(world)) world.Publish(ShowShopCommand{CurrencyTypeEnum::Fuel});
  }
  Entity told_;
  bool isTold_ = false;
};
SYSTEM(NotEnoughFuelNotificationSystem)

}  // namespace treadline
