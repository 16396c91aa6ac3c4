/*
 * Builds the main menu: a title panel for each campaign, a strip of campaign cards and an options
 * button, laid over a landscape with the player's tank. BuildMenu creates the components first and
 * then links them, so that the strip, the titles and the backdrop hear from MainMenuController as
 * scroll listeners. While the menu scrolls, the backdrop requests the landscape ahead, polls its
 * assets from OnFrame and swaps it in under full haze. The scroll callbacks record targets and
 * start loading; the swap, the fade and the eye's movement happen in OnFrame. Campaign indices
 * throughout are positions in CampaignLooks.
 */
#include "stage/menu_scene.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "authoring/entity_listener.h"
#include "components/app.h"
#include "components/level.h"
#include "components/tanks.h"
#include "components/unit.h"
#include "data/database/entity_authoring.h"
#include "engine/assets.h"
#include "engine/templates.h"
#include "game/common/levels.h"
#include "game/common/player_tank.h"
#include "game/common/scene_request.h"
#include "presentation/canvases.h"
#include "stage/campaign_looks.h"
#include "stage/landscape.h"
#include "stage/options_screen.h"
#include "stage/screen_parts.h"
#include "stage/still_view.h"
#include "ui/menus/main_menu.h"
#include "ui/menus/options.h"

namespace treadline {

namespace {

// ---- the landscape behind

/// A stretch of road where a tank can stand.
LevelPlan PlanOf(const CampaignLook& campaign) {
  constexpr float Middle = 35;
  LevelPlan plan;
  plan.Campaign = campaign.type;
  plan.Mood = campaign.mood;
  plan.Seed = campaign.seed;
  plan.End = 2 * Middle;
  // The ground is sampled beyond both ends of the plan, because the eye looks past the spot where
  // it stands. The two waves together stay within 0.47 of zero, so the road is nearly flat.
  for (float x = -LevelPlan::Before; x <= plan.End + LevelPlan::After; x += LevelPlan::Step)
    plan.Heights.push_back({x, 0.35f * std::sin(x * 0.11f) + 0.12f * std::sin(x * 0.37f)});
  LevelItem tank;  // trees leave room for it
  tank.Kind.Text = "tank";
  tank.X = Middle;
  plan.Items.push_back(tank);
  return plan;
}

/// The landscape of the chosen campaign. On the way to another one everything is lost in haze, behind which the next
/// landscape takes the place of the last.
class MenuBackdrop final : public UniverseAuthoringBehaviour, public IMainMenuScrollListener {
 public:
  Ref<Object> Eye;
  Ref<Image> Haze;

  void OnCreate(Universe& worlds) override {
    UniverseAuthoringBehaviour::OnCreate(worlds);
    // A request that came before the simulation world existed was only noted in wanted_, so it is
    // repeated here. -1 means that none has come yet.
    if (wanted_ >= 0) Show(wanted_);
  }
  void OnScrolling(int fromMap, int toMap, float percentage) override {
    // Asking at every scroll step is cheap, since Show returns at once when this landscape is
    // already the latest one requested. Loading thus starts with the first step, not halfway.
    Show(toMap);
    constexpr float Travel = 24;  // units on either side of the haze
    const float share = std::clamp(percentage, 0.0f, 1.0f), side = toMap > fromMap ? 1.0f : -1.0f;
    // The eye moves off towards the new campaign, jumps to the opposite side at the middle and
    // comes in from there. Scrolling right, shares of 0.25, 0.5 and 0.75 give offsets of 12, -24
    // and -12. The jump relies on the haze being thickest at that moment.
    way_ = side * Travel * (share < 0.5f ? 2 * share : 2 * share - 2);
    // Rises from 0 to 1 at the middle and falls again: shares of 0.25 and 0.75 both give 0.5.
    haze_ = 1 - std::abs(2 * share - 1);
    isHalfWay_ = share >= 0.5f;
  }
  void OnScrollFinished(int toMap) override {
    way_ = haze_ = 0;
    // Keeps the haze closed after the scroll has ended if the landscape is still loading; OnFrame
    // lets it clear once next_ is empty.
    isHalfWay_ = true;
    Show(toMap);
  }
  void OnFrame() override {
    const bool isReady = next_ && next_->assets.IsDone();
    // The old landscape stays until the haze hides it; the first one is covered by the loading screen.
    if (isReady && (!shown_ || Haze->alpha > 0.99f)) Change();
    const float seconds = Engine::Current().Now().unscaledDelta,
                target = next_ && isHalfWay_ ? 1 : std::min(1.0f, 1.6f * haze_);
    // Limits the speed of the fade: closing from 0 to 1 takes at least an eighth of a second and
    // clearing at least a quarter, even if the scroll is faster.
    Haze->alpha += std::clamp(target - Haze->alpha, -4 * seconds, 8 * seconds);
    Place();
  }

 private:
  // One campaign's scenery, first pending in next_ and then standing in shown_. The plan is kept
  // after building because Place reads the ground height from it, and objects stays empty until
  // Change fills it.
  struct Landscape {
    int index;
    LevelPlan plan;
    AssetSet assets;
    std::vector<Ref<Object>> objects{};
    Entity loading = Entity::Dummy;
  };

  std::string TankOf(int index) const {
    const Entity record = SelectedTankModel(universe.PlayerWorld, CampaignLooks[static_cast<size_t>(index)].type);
    return GetUIRenderTemplateLocation(record).GUID.String();
  }

  void Show(int index) {
    wanted_ = index;
    // The pending landscape counts before the standing one, as it is the one that will be left on
    // display. With neither, -1 matches no valid index, so the first request always goes through.
    if (!universe.SimulationWorld || (next_ ? next_->index : shown_ ? shown_->index : -1) == index) return;
    LevelPlan plan = PlanOf(CampaignLooks[static_cast<size_t>(index)]);
    std::vector<std::string> needs = NeedsOfLandscape(plan);
    // The tank is not covered by the needs of the plan, whose item only reserves its place, so its
    // template is added by hand.
    needs.push_back(TankOf(index));
    next_.emplace(Landscape{index, std::move(plan), Engine::Current().Get<Templates>().Load(needs)});
    if (!shown_) {
      next_->loading = universe.SimulationWorld.CreateEntity();
      SetLoadingAsset(next_->loading, true);  // the loading screen stays until then
    }
  }

  void Change() {
    Scene& scene = *Owner().Home();
    if (shown_) {
      // The references may have gone empty if an object was destroyed by something else, hence the
      // check.
      for (const Ref<Object>& object : shown_->objects)
        if (object) Destroy(*object.Get());
    }
    shown_ = std::move(next_);
    // A moved-from optional still holds a value. Without the reset OnFrame would go on seeing a
    // pending landscape and keep the haze closed.
    next_.reset();
    // Roots past this count are taken to be the new landscape's own, tank included, and are
    // destroyed at the next change. Anything made between here and the loop would be swept up with
    // them, and the code relies on new roots being appended at the end.
    const size_t before = scene.Roots().size();
    BuildLandscape(scene, shown_->plan);
    Object& tank = Engine::Current().Get<Templates>().Make(TankOf(shown_->index));
    // The tank stands at the middle of the plan, x = 35, sunk by 0.05 so that no gap shows under
    // it on uneven ground.
    tank.SetPosition({shown_->plan.End / 2, shown_->plan.HeightAt(shown_->plan.End / 2) - 0.05f, 0});
    for (Object* object : scene.Roots().subspan(before)) shown_->objects.push_back(*object);
    Haze->color = CampaignLooks[static_cast<size_t>(shown_->index)].air;
    if (shown_->loading.IsAlive()) shown_->loading.Dispose();
  }

  void Place() {
    if (!shown_ || !Eye) return;
    constexpr float AboveGround = 1.15f, SwaySeconds = 11, Sway = 0.35f;
    const double time = Engine::Current().Now().gameTime;
    // One full sway of 0.35 units to each side takes 11 seconds. The sine is worked out in double,
    // since game time keeps growing and a float would lose precision.
    const float sway = Sway * static_cast<float>(std::sin(time * 6.2832 / SwaySeconds));
    const float middle = shown_->plan.End / 2;
    // Height is taken at the middle and not below the eye, so the view does not bob as it travels.
    // The depth given by the camera's builder is kept.
    Eye->SetPosition({middle + way_ + sway, shown_->plan.HeightAt(middle) + AboveGround, Eye->Position().z});
  }

  // Either may be empty: shown_ before the first change, next_ whenever nothing is pending.
  std::optional<Landscape> shown_, next_;
  int wanted_ = -1;
  // Targets set by scrolling. haze_ is not the visible alpha, which follows it with a delay in
  // OnFrame.
  float way_ = 0, haze_ = 0;
  bool isHalfWay_ = true;
};

// ---- what lies over it

PlateButton& AddButton(Object& parent, const char* name, const Spot& spot, Plate plate, MainMenuController& menu) {
  PlateButton& button = AddPlateButton(parent, name, spot, plate);
  // The menu is captured by reference and must outlive the button; here both live under the same
  // safe area.
  button.Steer = [&menu](Vec2 direction) { return menu.Steer(direction); };
  return button;
}

PlateButton& AddArrow(Object& parent, const char* name, const Spot& spot, const char* glyph, MainMenuController& menu) {
  PlateButton& button = AddButton(parent, name, spot, Plate::Steel, menu);
  AddPicture(*button.Face, "sign", {Middle, {0, 3}, {72, 72}}, glyph);
  return button;
}

Object& AddWarning(Object& parent, Vec2 corner) {
  Object& sign = AddPicture(parent, "new", {corner, {}, {56, 58}, Middle}, "ui-badge").Owner();
  // Starts hidden; the title or card that receives the sign holds it for switching on.
  sign.SetActive(false);
  return sign;
}

LocalizedLabel& AddLocalized(Object& parent, const Spot& spot, const TextStyle& style, TextKey key) {
  Object& text = AddText(parent, spot, style).Owner();
  LocalizedLabel& localized = text.Add<LocalizedLabel>();
  localized.Bind(LocalizedText(key));
  return localized;
}

// Every campaign gets a panel of its own covering the same area, and BuildMenu stores them in the
// order of CampaignLooks. The panel's members are filled here because CampaignTitleGUI does not
// look them up by name in this code.
CampaignTitleGUI& AddTitle(Object& canvas, const CampaignLook& campaign, MainMenuController& menu) {
  Object& panel = AddCover(canvas, "title");
  CampaignTitleGUI& title = panel.Add<CampaignTitleGUI>();
  title.Campaign = campaign.type;
  panel.Add<UiGroup>();
  AddLocalized(panel, {Top, {0, -36}, {1000, 150}}, TitleStyle(130, 12), campaign.name);

  Object& count = AddBox(panel, "won", {Top, {0, -184}, {220, 60}});
  AddPicture(count, "flag", {Left, {0, 0}, {60, 60}}, "icon-finish");
  title.CompletedMapCount = AddText(count, {Left, {70, -4}, {150, 60}}, TitleStyle(50, 7, Align::Left));
  title.CompletedMapSection = count;

  PlateButton& play = AddButton(panel, "play", {Bottom, {0, 372}, {420, 128}, Middle}, Plate::Action, menu);
  Object& face = *play.Face.Get();
  title.PlayButton = play;
  title.PlayText = AddLocalized(face, {Middle, {0, 2}, {400, 100}}, TitleStyle(84, 9), LocalizationKeys::play);
  // Shares the button face with the play text, but is shifted 34 units right, away from the lock
  // on the left.
  title.AdditionalText = AddText(face, {Middle, {34, 2}, {330, 90}}, TitleStyle(60, 7));
  title.LockImage = AddPicture(face, "lock", {Left, {34, 2}, {76, 76}}, "icon-lock").Owner();
  title.Pulsing = play.Owner().Add<UIPulsing>();
  title.Pulsing->Amp = 0.02f;
  title.Pulsing->Speed = 2;

  PlateButton& left = AddArrow(panel, "left", {Left, {44, 70}, {116, 116}}, "glyph-back", menu);
  PlateButton& right = AddArrow(panel, "right", {Right, {-44, 70}, {116, 116}}, "glyph-next", menu);
  title.LeftButton = left;
  title.RightButton = right;
  title.LeftWarningSign = AddWarning(left.Owner(), TopRight);
  title.RightWarningSign = AddWarning(right.Owner(), TopLeft);
  // The first campaign has nothing to its left and the last nothing to its right. The ends are
  // told by type, so each type may appear only once in CampaignLooks.
  left.Owner().SetActive(campaign.type != CampaignLooks.front().type);
  right.Owner().SetActive(campaign.type != CampaignLooks.back().type);
  return title;
}

CampaignCardGUI& AddCard(Object& row, int index) {
  constexpr Vec2 Size{212, 272};
  constexpr float Gap = 232;
  const CampaignLook& campaign = CampaignLooks[static_cast<size_t>(index)];
  // Cards are laid out from the row's middle, 232 units apart: with a width of 212 this leaves
  // gaps of 20, and card 2 sits at 464. Moving the row by -232 times an index therefore centres
  // that card.
  Object& object = AddBox(row, "card", {Middle, {Gap * static_cast<float>(index), 0}, Size});
  Image& picture = object.Add<Image>();
  picture.sprite = AssetRef<Sprite>("menu", campaign.card).Wait();
  AddLocalized(object, {Bottom, {0, 14}, {196, 50}}, TitleStyle(34), campaign.name);
  Button& button = object.Add<Button>();
  // White leaves the picture's colours as they are, so a disabled card does not look faded.
  button.tints.disabled = {1, 1, 1, 1};
  CampaignCardGUI& card = object.Add<CampaignCardGUI>();
  object.Add<ButtonClickSoundBehaviour>();
  card.Button = button;
  card.Index = index;
  card.Lock = AddPicture(object, "lock", {Middle, {0, 30}, {96, 96}}, "icon-lock").Owner();
  card.WarningSign = AddWarning(object, TopRight);
  card.Picture = picture;
  return card;
}

void AddStrip(Object& canvas, MainMenuController& menu, MainMenuCampaignStrip& strip) {
  Object& window = AddBox(canvas, "campaigns", {Bottom, {0, 0}, {2800, 326}});
  window.Add<Graphic>();
  FlingScrollRect& scroll = window.Add<FlingScrollRect>();
  scroll.Fling.RubberBandMaxOvershoot = 120;
  scroll.Fling.FlingBoostStartSpeed = 2000;
  scroll.Fling.MaxFlingSpeed = 8000;
  scroll.Fling.MinFlingSpeed = 10;
  scroll.Fling.RubberBandSnapDistance = 0.5f;
  Object& row = AddBox(window, "row", {Middle, {0, -12}, {0, 286}});
  scroll.content = row.Find<UiRect>();
  strip.Controller = menu;
  strip.ScrollRect = scroll;
  // Cards are added in index order, so a card's place in strip.Cards equals its Index.
  // CampaignLooks needs at least CampaignCount entries, since AddCard reads it by this index.
  for (int index = 0; index < KorvathUtility::CampaignCount; ++index) {
    CampaignCardGUI& card = AddCard(row, index);
    card.Parent = strip;
    strip.Cards.push_back(card);
  }
}

void BuildMenu(Scene& scene) {
  scene.name = "main menu";
  scene.Create("kind").Add<EntityAuthoringBehavior>().Listen<SceneAuthoringBehaviour>(
      SceneComponent{SceneTypeEnum::MainMenu});
  Object& eye = AddStillCamera(scene, 27);

  Object& canvas = scene.Create("menu");
  canvas.SetLayer(5);
  canvas.Add<Canvas>();
  canvas.Add<CanvasScaleUpdater>();
  Image& haze = AddCover(canvas, "haze", -4).Add<Image>();
  // The haze covers the whole canvas and would otherwise catch touches.
  haze.takesPointer = false;
  haze.alpha = 0;
  Object& safe = AddCover(canvas, "safe area");
  safe.Add<SafeAreaBehaviour>();

  Image& name = AddPicture(safe, "name", {TopLeft, {36, -30}, {380, 141}}, "");
  name.sprite = AssetRef<Sprite>("logo", "logo").Wait();

  // These come before the titles and the strip, whose buttons and cards keep references to them.
  MainMenuController& menu = safe.Add<MainMenuController>();
  MainMenuCampaignStrip& strip = safe.Add<MainMenuCampaignStrip>();
  MainMenuWorldCanvas& view = safe.Add<MainMenuWorldCanvas>();
  MenuBackdrop& backdrop = safe.Add<MenuBackdrop>();
  backdrop.Eye = eye;
  backdrop.Haze = haze;
  view.Controller = menu;
  view.CampaignStrip = strip;
  for (const CampaignLook& campaign : CampaignLooks) view.Titles.push_back(AddTitle(safe, campaign, menu));
  AddStrip(safe, menu, strip);
  PlateButton& gear = AddPlateButton(safe, "options", {TopRight, {-36, -30}, {116, 116}}, Plate::Steel);
  AddPicture(*gear.Face, "sign", {Middle, {0, 3}, {72, 72}}, "glyph-options");
  gear.Owner().Add<OptionsButton>();
  BuildOptions(canvas);
  AddErrorPopup(canvas);
  // The backdrop learns its campaign only through these calls; without them wanted_ stays -1 and
  // no landscape is requested.
  menu.MainMenuScrollListeners = {strip, view, backdrop};
}

}  // namespace

void RegisterMenu() {
  Engine::Current().Get<Scenes>().Register(
      std::string(MainMenuScene),
      [] {
        // Includes the menu and logo sheets, from which the builders take sprites with Wait.
        return std::vector<std::string>{"interface", "menu", "logo", "text-icons"};
      },
      BuildMenu);
}

}  // namespace treadline
