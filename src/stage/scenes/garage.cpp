#include "stage/scenes/garage.h"

#include <algorithm>
#include <array>
#include <vector>

#include "authoring/entity_listener.h"
#include "components/level.h"
#include "components/motion.h"
#include "components/stories.h"
#include "engine/assets.h"
#include "engine/drawables.h"
#include "engine/engine.h"
#include "engine/templates.h"
#include "game/common/campaigns.h"
#include "game/play/landing.h"
#include "game/world/flag_poles.h"
#include "presentation/camera.h"
#include "presentation/canvases.h"
#include "stage/things/picture.h"
#include "ui/garage/ammunition.h"
#include "ui/garage/camouflages.h"
#include "ui/garage/garage.h"
#include "ui/garage/garage_level.h"
#include "ui/garage/garage_screen.h"
#include "ui/garage/garage_tanks.h"
#include "ui/garage/garage_upgrades.h"
#include "ui/garage/gift_box.h"
#include "ui/garage/login_reward.h"
#include "ui/garage/run_cost.h"
#include "ui/garage/start_mission.h"
#include "ui/garage/supply_drop.h"
#include "ui/garage/tank_purchase.h"
#include "ui/garage/upgrade_popup.h"
#include "ui/kit/counters.h"
#include "ui/shared/currency_conversion.h"
#include "ui/shared/shop.h"

// A barn stands around the tank where its run begins, and the landscape of the level lies behind the open gate. On the
// order to drive the view widens, the barn fades, and the same tank goes on.

namespace treadline {

namespace {

struct Workshop {
  CampaignTypeEnum campaign;
  const char* drawing;
};
constexpr std::array<Workshop, 5> Workshops{{{CampaignTypeEnum::Ardennek, "garage"},
                                             {CampaignTypeEnum::RussianWinter, "garage-russian-winter"},
                                             {CampaignTypeEnum::Desert, "garage-desert"},
                                             {CampaignTypeEnum::RussianSummer, "garage"},
                                             {CampaignTypeEnum::Pacific, "garage-pacific"}}};

/// Its pictures are the largest of all, and no run needs them.
Task<> FreePictures() {
  co_await NextFrame();  // by then the workshop is gone
  co_await Engine::Current().Get<Assets>().ReleaseUnused();
}

class Barn final : public WorldAuthoringBehaviour {
 public:
  Ref<SpriteDrawable> Picture;
  Ref<Particles> Dust;
  Ref<WorldText> Board;
  Ref<GarageGUI> Screen;

  void OnCreate(World simulationWorld) override {
    WorldAuthoringBehaviour::OnCreate(simulationWorld);
    for (const Object* root : Owner().Home()->Roots()) {
      if (const auto* spawn = root->FindBelow<SpawnPositionAuthoringBehaviour>())
        Owner().SetPosition(spawn->Owner().Position());
      if (const auto* craft = root->FindBelow<Level0PlayerSpawner>())
        Owner().SetPosition(craft->AshoreTransform->Position());
      if (auto* view = root->FindBelow<CameraAspectRatioFixer>()) view_ = view;
      if (root->FindBelow<FlagPoleBehaviour>())
        for (SpriteDrawable* part : root->FindAllBelow<SpriteDrawable>()) flags_.emplace_back(part);
    }
    Widen(1);
  }

  void OnFrame() override {
    constexpr float Seconds = 0.8f;
    if (!world) return;
    if (HasInOpening(world)) return Widen(0);
    const float wanted = HasInGame(world) ? 0 : 1, step = Engine::Current().Now().delta / Seconds;
    if (closeness_ != wanted) return Widen(std::clamp(wanted, closeness_ - step, closeness_ + step));
    if (!HasInGame(world) || Screen->Owner().ActiveSelf()) return;
    Destroy(Owner());
    Detach(FreePictures(), "workshop");
  }

 private:
  void Widen(float closeness) {
    closeness_ = closeness;
    const float eased = closeness * closeness * (3 - 2 * closeness);
    if (view_) view_->SetCloseness(eased);
    constexpr float Gone = 0.8f;  // before the view is wider than the picture
    const float shown = std::max(0.0f, (eased - Gone) / (1 - Gone));
    Picture->color.a = Board->text.style.color.a = Dust->color.a = shown;
    for (const Ref<SpriteDrawable>& flag : flags_) flag->color.a = 1 - shown;  // the start lies behind the gate
  }
  Ref<CameraAspectRatioFixer> view_;
  std::vector<Ref<SpriteDrawable>> flags_;
  float closeness_ = 1;
};

/// Painted on the wall over the workbench.
WorldText& AddLevelBoard(Object& house, Vec2 place) {
  Object& board = house.Home()->Create("board", &house);
  board.SetLocalPosition({place, 0});
  board.Add<GarageMapBehaviour>();
  WorldText& text = house.Home()->Create("number", &board).Add<WorldText>();
  text.text.style = TitleStyle(0.9f);
  text.text.style.color = {.95f, .87f, .68f, 1};
  text.order = -4;
  return text;
}

/// Motes in the light of the gate.
Particles& AddDust(Object& house) {
  Object& object = house.Home()->Create("dust", &house);
  object.SetLocalPosition({0, 2.5f, 0});
  Particles& dust = object.Add<Particles>();
  dust.sprite = AssetRef<Sprite>("effects", "fx-dot").Wait();
  dust.rate = 5;
  dust.lifetime = 9;
  dust.speed = 0.12f;
  dust.spread = 180;
  dust.size = 0.05f;
  dust.boxSize = {9, 4.5f, 0};
  dust.colorOverLife = {{1, .93f, .74f, 0}, {1, .93f, .74f, .6f}, {1, .93f, .74f, .35f}, {1, .93f, .74f, 0}};
  dust.order = 20;  // also before the tank
  dust.Simulate(dust.lifetime);
  return dust;
}

void AddCounters(Object& row) {
  using enum CurrencyTypeEnum;
  AddFuelCounter(row);
  AddCurrencyCounter<CurrencyDisplayGUI>(row, Repair, Repair);
  AddCurrencyCounter<ScienceDisplayGUI>(row, Science);
  AddCurrencyCounter<SoftDisplayGUI>(row, Soft);
  AddCurrencyCounter<HardDisplayGUI>(row, Premium);
}

void BuildGarage(Object& root, const Workshop& workshop) {
  constexpr float Scale = 0.45f,
                  PixelsPerUnit = 52;  // a tank is larger here than in the field
  constexpr float Middle = 540,
                  Floor = 722;  // lines of the drawing; the tank stands on the second
  constexpr int Order = -9;     // between the landscape and the tank with its shadow
  Barn& barn = root.Add<Barn>();
  Object& house = root.Home()->Create("house", &root);
  house.SetLocalPosition({0, (Floor - Middle) / PixelsPerUnit * Scale, 0});
  house.SetLocalScale({Scale, Scale, 1});
  SpriteDrawable& picture = AddSprite(house, workshop.drawing, workshop.drawing, Order);
  barn.Picture = picture;
  barn.Dust = AddDust(house);
  barn.Board = AddLevelBoard(house, Vec2(-596, 296) / PixelsPerUnit);

  Object& canvas = root.Home()->Create("screen", &root);
  AddScreenCanvas(canvas, ScreenOrder::Garage);
  const GarageScreen screen = BuildGarageScreen(canvas);
  AddRunCostPin(screen.Floor);
  AddCounters(screen.Counters);
  BulletPurchaseGUI::Build(screen.Popups);
  CamouflageSelectorGUI::Build(screen.Popups);
  const Ref<CamouflageSelectorGUI> paints = screen.Popups.FindBelow<CamouflageSelectorGUI>();
  PlateButton& paint = AddGarageTool(screen.Tools, "paint", "glyph-paint");
  paint.clicked.Keep([paints] { paints->Show(); });
  paints->OpenButton = paint.Owner().Find<UiRect>();
  AddGarageTool(screen.Tools, "shop", "glyph-shop").Owner().Add<MainMenuShopButton>();
  TankPresentationGUI::Build(screen.Tanks, screen.Title);
  GarageLevelGUI::Build(screen.Level, CampaignName(workshop.campaign));
  GarageTankPurchaseGUI::Build(screen.Purchase, screen.Level);
  TankStatusGUI::Build(screen.Upgrades);
  GarageUpgradeGUI::Build(screen.Popups);
  screen.Popups.FindBelow<GarageUpgradeGUI>()->LinkedGUIs = screen.Upgrades;
  GarageLoginRewardButton::Build(AddGarageGift(screen.Gifts, "daily reward", "glyph-day"));
  SupplyDropButton::Build(AddGarageGift(screen.Gifts, "supply drop", "glyph-crate"));
  LoginRewardGUI::Build(screen.Popups);
  SupplyDropGUI::Build(screen.Popups);
  StartMissionGUI::Build(screen.Popups);
  CurrencyConversionGUI::Build(screen.Popups);
  barn.Screen = canvas.FindBelow<GarageGUI>();
}

}  // namespace

std::string GarageAddress(CampaignTypeEnum campaign) { return "Garage " + std::to_string(static_cast<int>(campaign)); }

void RegisterGarages() {
  for (const Workshop& workshop : Workshops)
    Engine::Current().Get<Templates>().Register(GarageAddress(workshop.campaign),
                                                {"interface", "stock", "shop", "screens", "effects", workshop.drawing},
                                                [&workshop](Object& root) { BuildGarage(root, workshop); });
}

}  // namespace treadline
