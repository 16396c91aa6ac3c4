#include "stage/level_screens.h"

#include <array>
#include <optional>

#include "components/text_keys.h"
#include "engine/assets.h"
#include "engine/engine.h"
#include "engine/templates.h"
#include "presentation/screen_fade.h"
#include "presentation/tank_show.h"
#include "stage/options_screen.h"
#include "stage/screen_parts.h"
#include "ui/hud/defeat_gui.h"
#include "ui/hud/double_reward_button.h"
#include "ui/hud/level_buttons.h"
#include "ui/hud/medal_gui.h"
#include "ui/hud/pause_gui.h"
#include "ui/hud/refill_offers.h"
#include "ui/hud/revive_gui.h"
#include "ui/hud/story_gui.h"
#include "ui/hud/tracked_message.h"
#include "ui/hud/victory_gui.h"
#include "ui/kit/player_xp_popups.h"
#include "ui/menus/options.h"

namespace treadline {

namespace {

constexpr Color Faded{.72f, .72f, .62f, 1};
constexpr float ResultDarkness = .88f;  // one tank is enough

template <class Command>
PlateButton& AddLevelButton(Object& panel, const char* name, const Spot& spot, Plate plate, const char* glyph) {
  PlateButton& button = AddPlateButton(panel, name, spot, plate);
  AddPicture(*button.Face, "sign", {Middle, {0, 5}, {80, 80}}, glyph);
  button.Owner().Add<Command>();
  return button;
}

void BuildPause(Object& canvas) {
  Object& screen = AddCover(canvas, "pause screen");
  AddDarkness(screen);
  Object& panel = AddPanel(screen, {Middle, {}, {760, 360}}, ShowDirection::Scale);
  AddTitle(panel, LocalizationKeys::paused);
  AddLevelButton<MapButton>(panel, "map", {Middle, {-256, -24}, {148, 148}}, Plate::Steel, "glyph-map");
  AddLevelButton<RestartButton>(panel, "restart", {Middle, {-84, -24}, {148, 148}}, Plate::Steel, "glyph-restart");
  PlateButton& resume =
      AddLevelButton<ResumeButton>(panel, "resume", {Middle, {170, -24}, {312, 148}}, Plate::Action, "glyph-play");
  PlateButton& options = AddPlateButton(panel, "options", {TopRight, {10, 10}, {100, 100}, Middle}, Plate::Steel);
  AddPicture(*options.Face, "sign", {Middle, {0, 3}, {64, 64}}, "glyph-options");
  options.Owner().Add<OptionsButton>();
  PauseGUI& pause = screen.Add<PauseGUI>();
  pause.First = resume;
  pause.LevelDisplayText = AddText(panel, {Bottom, {0, 18}, {700, 30}}, TextStyleOf(26));
}

/// The tank of the run, filmed on its stage, below the sign of how it went.
void AddTankAndSign(Object& screen, ResultGUI& result, const char* sign, TextKey title) {
  Object& side = AddBox(screen, "side", {Middle, {-440, 0}, {900, 900}});
  side.Add<HerpElement>().Direction = ShowDirection::Left;
  side.Add<HerpKorvathBridge>();
  Image& light = AddPicture(side, "light", {Middle, {0, -390}, {1180, 330}}, "");
  light.sprite = AssetRef<Sprite>("effects", "fx-glow").Wait();
  light.color = {.98f, .85f, .6f, .3f};
  Object& film = AddBox(side, "tank", {Middle, {0, -178}, {960, 480}});
  result.TankImage = film.Add<Image>();
  result.TankImage->takesPointer = false;
  Object& picture = AddPicture(side, "sign", {Middle, {0, 230}, {720, 420}}, sign).Owner();
  AddText(picture, {Middle, {0, -122}, {480, 100}}, TitleStyle(88, 5))
      .Owner()
      .Add<LocalizedLabel>()
      .Bind(LocalizedText(title));
}

/// A line of the bill: what for, how many, and what it pays.
struct BillRow {
  Object& object;
  Label &count, &reward;
};
BillRow AddBillRow(Object& panel, float fromTop, const char* icon, std::optional<TextKey> what, const char* currency) {
  Object& row = AddBox(panel, "row", {Top, {0, -fromTop}, {704, 84}, Middle});
  AddPicture(row, "back", {Middle, {}, {704, 80}}, "ui-pill").color = {1, 1, 1, .55f};
  AddPicture(row, "icon", {Left, {58, 0}, {76, 76}, Middle}, icon);
  Label& count = AddText(row, {Left, {112, -2}, {90, 80}}, TitleStyle(54, 0, Align::Left));
  if (what) {
    Label& label = AddText(row, {Left, {186, -1}, {300, 80}}, TextStyleOf(30, 0, Align::Left));
    label.text.style.color = Faded;
    label.Owner().Add<LocalizedLabel>().Bind(LocalizedText(*what));
  }
  Label& reward = AddText(row, {Right, {-108, -2}, {160, 80}}, TitleStyle(58, 0, Align::Right));
  reward.text.style.color = Amber;
  AddPicture(row, "currency", {Right, {-56, 0}, {72, 72}, Middle}, currency);
  return {row, count, reward};
}

PlayerXpBarGUI& AddXpBar(Object& panel, float fromBottom) {
  Object& object = AddBox(panel, "experience", {Bottom, {0, fromBottom}, {700, 96}, Middle});
  PlayerXpBarGUI& bar = object.Add<PlayerXpBarGUI>();
  Object& track = AddPicture(object, "track", {Left, {60, -8}, {560, 40}}, "ui-bar").Owner();
  Object& fill = AddCover(track, "fill", 5);
  bar.Fill = fill.Add<Image>();
  bar.Fill->sprite = InterfaceSprite("ui-bar-blue");
  bar.Fill->fill = Fill::Horizontal;
  bar.Fill->takesPointer = false;
  bar.ValueText = AddText(track, {Middle, {0, 1}, {500, 40}}, TitleStyle(32, 4));
  Object& level = AddPicture(object, "level", {Left, {46, 0}, {104, 113}, Middle}, "ui-level").Owner();
  bar.Star = level.Find<UiRect>();
  bar.LevelText = AddText(level, {Middle, {0, 4}, {90, 70}}, TitleStyle(56, 3));
  Object& reward = AddBox(object, "reward", {Right, {-150, 44}, {160, 50}, Middle});
  bar.RewardText = AddText(reward, {Middle, {-22, 0}, {110, 50}}, TitleStyle(40, 5, Align::Right));
  AddPicture(reward, "gold", {Right, {-20, 0}, {48, 48}, Middle}, "icon-eagle");
  bar.RewardRoot = reward;
  reward.SetActive(false);
  PlateButton& info = AddPlateButton(object, "info", {Right, {-36, -8}, {72, 72}, Middle}, Plate::Steel);
  AddPicture(*info.Face, "sign", {Middle, {0, 3}, {48, 48}}, "glyph-info");
  bar.InfoButton = info;
  return bar;
}

void AddStars(Object& panel, VictoryGUI& victory) {
  constexpr std::array<Vec2, 3> Places{Vec2(-190, -6), Vec2(0, 22), Vec2(190, -6)};
  constexpr std::array<float, 3> Sizes{150, 196, 150};
  for (size_t i = 0; i < Places.size(); ++i) {
    Object& slot = AddBox(panel, "star", {Top, Places[i], Vec2(Sizes[i]), Middle});
    Image& star = slot.Add<Image>();
    star.takesPointer = false;
    Object& drop = AddCover(slot, "drop");
    Image& falling = drop.Add<Image>();
    falling.sprite = InterfaceSprite("icon-star");
    falling.takesPointer = false;
    victory.StarImages.emplace_back(star);
    victory.StarDropImages.emplace_back(falling);
  }
  victory.EarnedStarSprite = InterfaceSprite("icon-star");
  victory.EmptyStarSprite = InterfaceSprite("icon-star-empty");
}

void AddStamp(Object& screen, VictoryGUI& victory) {
  Object& stamp = AddPicture(screen, "stamp", {Middle, {230, -352}, {300, 92}}, "ui-pill").Owner();
  stamp.SetAngle(7);
  victory.DifficultyStamp = stamp.Add<UiGroup>();
  victory.DifficultyText = AddText(stamp, {Middle, {0, 2}, {280, 90}}, TitleStyle(60, 4));
}

void BuildVictory(Object& canvas) {
  Object& screen = AddCover(canvas, "victory screen");
  AddDarkness(screen, ResultDarkness);
  VictoryGUI& victory = screen.Add<VictoryGUI>();
  AddTankAndSign(screen, victory, "ui-victory", LocalizationKeys::victory);
  AddStamp(*screen.FindChild("side"), victory);

  Object& panel = AddPanel(screen, {Middle, {440, 350}, {800, 582}, Top}, ShowDirection::Right);
  victory.ContentTransform = panel.Find<UiRect>();
  AddStars(panel, victory);
  const BillRow kills = AddBillRow(panel, 160, "icon-skull", LocalizationKeys::stat_enemies_killed, "icon-wolf");
  victory.EnemiesKilledValueText = kills.count;
  victory.EnemiesKilledRewardText = kills.reward;
  const BillRow stars = AddBillRow(panel, 256, "icon-star", {}, "icon-bulb");
  victory.StarsText = stars.count;
  victory.TechRewardText = stars.reward;
  const BillRow first = AddBillRow(panel, 352, "icon-finish", LocalizationKeys::level_completed, "icon-eagle");
  victory.PremiumRewardText = first.reward;
  victory.LevelCompletedObjects.emplace_back(first.object);
  victory.XpBar = AddXpBar(panel, 88);
  victory.XpMultiplierText =
      AddText(panel, {BottomLeft, {150, 140}, {300, 44}, {0, .5f}}, TitleStyle(38, 0, Align::Left));

  AddLevelButton<MapButton>(panel, "map", {Bottom, {-324, -90}, {132, 132}, Middle}, Plate::Steel, "glyph-map");
  AddLevelButton<RestartButton>(panel, "restart", {Bottom, {-180, -90}, {132, 132}, Middle}, Plate::Steel,
                                "glyph-restart");
  PlateButton& twice = AddPlateButton(panel, "twice", {Bottom, {6, -90}, {216, 132}, Middle}, Plate::Buy);
  AddPicture(*twice.Face, "sign", {Middle, {-42, 5}, {92, 92}}, "icon-video");
  AddText(*twice.Face, {Middle, {56, 2}, {90, 90}}, TitleStyle(68, 6), "x2");
  twice.Owner().Add<DoubleRewardButton>();
  victory.DoubleRewardObject = twice.Owner();
  PlateButton& next = AddLevelButton<NextMapButton>(panel, "next", {Bottom, {260, -90}, {268, 132}, Middle},
                                                    Plate::Action, "glyph-next");
  victory.First = next;
}

void BuildDefeat(Object& canvas) {
  Object& screen = AddCover(canvas, "defeat screen");
  AddDarkness(screen, ResultDarkness);
  DefeatGUI& defeat = screen.Add<DefeatGUI>();
  AddTankAndSign(screen, defeat, "ui-defeat", LocalizationKeys::defeat);
  Object& panel = AddPanel(screen, {Middle, {440, 200}, {800, 330}, Top}, ShowDirection::Right);
  const BillRow kills = AddBillRow(panel, 90, "icon-skull", LocalizationKeys::stat_enemies_killed, "icon-wolf");
  defeat.EnemiesKilledValueText = kills.count;
  defeat.EnemiesKilledRewardText = kills.reward;
  defeat.XpBar = AddXpBar(panel, 88);
  AddLevelButton<MapButton>(panel, "map", {Bottom, {-318, -90}, {132, 132}, Middle}, Plate::Steel, "glyph-map");
  PlateButton& again = AddLevelButton<RestartButton>(panel, "restart", {Bottom, {70, -90}, {612, 132}, Middle},
                                                     Plate::Action, "glyph-restart");
  defeat.First = again;
}

/// A popup over everything else. It comes when somebody asks for it, not with the screen that it belongs to.
Object& AddPopup(Object& screen, Vec2 size, ShowDirection direction = ShowDirection::Scale) {
  Object& panel = AddPicture(screen, "panel", {Middle, {}, size}, "ui-panel").Owner();
  panel.Find<Image>()->takesPointer = true;
  panel.Add<HerpElement>().Direction = direction;
  return panel;
}

void BuildRevive(Object& canvas) {
  Object& screen = AddCover(canvas, "revive");
  AddDarkness(screen);
  Object& panel = AddPopup(screen, {900, 500});
  AddTitle(panel, LocalizationKeys::revive_title);
  ReviveForAdGUI& revive = screen.Add<ReviveForAdGUI>();
  AddPicture(panel, "ring", {Left, {136, 54}, {170, 170}, Middle}, "ui-reload");
  revive.CountdownText = AddText(panel, {Left, {136, 52}, {160, 120}, Middle}, TitleStyle(104));
  Label& question = AddText(panel, {Right, {-50, 54}, {600, 190}}, TextStyleOf(38, 0, Align::Left));
  question.Owner().Add<LocalizedLabel>().Bind(LocalizedText(LocalizationKeys::revive_question));

  PlateButton& no = AddPlateButton(panel, "no", {BottomLeft, {46, 40}, {148, 132}}, Plate::Steel);
  AddPicture(*no.Face, "sign", {Middle, {0, 5}, {72, 72}}, "glyph-close");
  PlateButton& gold = AddPlateButton(panel, "gold", {BottomLeft, {212, 40}, {280, 132}}, Plate::Buy);
  AddPicture(*gold.Face, "currency", {Middle, {-52, 4}, {92, 92}}, "icon-eagle");
  revive.PremiumPriceText = AddText(*gold.Face, {Middle, {52, 1}, {110, 110}}, TitleStyle(80, 6));
  PlateButton& video = AddPlateButton(panel, "video", {BottomRight, {-46, 40}, {344, 132}}, Plate::Action);
  AddPicture(*video.Face, "sign", {Middle, {0, 5}, {104, 104}}, "icon-video");
  revive.NoButton = no;
  revive.PremiumButton = gold;
  revive.MainButton = video;
}

void BuildLevelUp(Object& canvas) {
  Object& screen = AddCover(canvas, "level up");
  AddDarkness(screen);
  Object& panel = AddPopup(screen, {640, 560});
  AddTitle(panel, LocalizationKeys::level_up_title);
  PlayerLevelUpGUI& popup = screen.Add<PlayerLevelUpGUI>();
  Object& shield = AddPicture(panel, "level", {Middle, {0, 60}, {264, 288}}, "ui-level").Owner();
  popup.LevelText = AddText(shield, {Middle, {0, 10}, {220, 160}}, TitleStyle(150, 8));
  popup.RewardText = AddText(panel, {Bottom, {-74, 64}, {160, 90}}, TitleStyle(72, 0, Align::Right));
  popup.RewardText->text.style.color = Amber;
  AddPicture(panel, "gold", {Bottom, {58, 60}, {96, 96}}, "icon-eagle");
  PlateButton& claim = AddPlateButton(panel, "claim", {Bottom, {0, -76}, {360, 124}, Middle}, Plate::Action);
  AddText(*claim.Face, {Middle, {0, 4}, {340, 100}}, TitleStyle(60, 5))
      .Owner()
      .Add<LocalizedLabel>()
      .Bind(LocalizedText(LocalizationKeys::claim));
  popup.MainButton = claim;
}

void BuildXpInfo(Object& canvas) {
  Object& screen = AddCover(canvas, "experience");
  AddDarkness(screen);
  Object& panel = AddPopup(screen, {900, 620});
  AddTitle(panel, LocalizationKeys::xp_info_title);
  PlayerXpInfoGUI& popup = screen.Add<PlayerXpInfoGUI>();
  Label& about = AddText(panel, {Top, {0, -90}, {780, 200}}, TextStyleOf(34));
  about.Owner().Add<LocalizedLabel>().Bind(LocalizedText(LocalizationKeys::xp_info_description));
  popup.Bar = AddXpBar(panel, 250);
  popup.Bar->InfoButton->Owner().SetActive(false);
  Label& next = AddText(panel, {Bottom, {-60, 96}, {460, 80}}, TextStyleOf(36));
  next.Owner().Add<LocalizedLabel>().Bind(LocalizedText(LocalizationKeys::xp_next_reward));
  popup.NextRewardText = AddText(panel, {Bottom, {180, 96}, {90, 80}}, TitleStyle(64, 0, Align::Right));
  AddPicture(panel, "gold", {Bottom, {272, 94}, {84, 84}}, "icon-eagle");
  PlateButton& close = AddPlateButton(panel, "close", {Bottom, {0, -66}, {240, 116}, Middle}, Plate::Action);
  AddPicture(*close.Face, "sign", {Middle, {0, 4}, {72, 72}}, "glyph-check");
  popup.MainButton = close;
}

void BuildMedal(Object& canvas) {
  Object& screen = AddCover(canvas, "medal");
  AddDarkness(screen, ResultDarkness);
  Object& panel = AddPopup(screen, {820, 600}, ShowDirection::Fall);
  AddTitle(panel, LocalizationKeys::medals);
  MedalGUI& popup = screen.Add<MedalGUI>();
  popup.MedalImage = AddPicture(panel, "medal", {Middle, {0, 60}, {320, 320}}, "");
  popup.MedalImage->keepsShape = true;
  popup.ReceivedText = AddText(panel, {Bottom, {0, 116}, {760, 70}}, TitleStyle(56));
  popup.LevelCompletedText = AddText(panel, {Bottom, {0, 70}, {760, 50}}, TextStyleOf(32));
  popup.LevelCompletedText->text.style.color = Faded;
  PlateButton& close = AddPlateButton(panel, "close", {Bottom, {0, -66}, {240, 116}, Middle}, Plate::Action);
  AddPicture(*close.Face, "sign", {Middle, {0, 4}, {72, 72}}, "glyph-check");
  popup.MainButton = close;
}

/// A commander at the lower edge, as on the radio; a tap anywhere goes on.
void BuildStory(Object& canvas) {
  Object& screen = AddCover(canvas, "story");
  AddDarkness(screen, .4f);
  Object& panel = AddPicture(screen, "panel", {Bottom, {0, 44}, {1560, 300}}, "ui-panel").Owner();
  panel.Find<Image>()->takesPointer = true;
  panel.Add<HerpElement>().Direction = ShowDirection::Down;
  StoryGUI& story = screen.Add<StoryGUI>();
  story.HeadImage = AddPicture(panel, "head", {BottomLeft, {26, 14}, {330, 350}}, "");
  story.HeadImage->keepsShape = true;
  story.NameText = AddText(panel, {TopLeft, {390, -22}, {900, 70}}, TitleStyle(52, 0, Align::Left));
  story.NameText->text.style.color = Amber;
  story.Text = AddText(panel, {BottomLeft, {390, 28}, {930, 180}}, TextStyleOf(38, 0, Align::Left));
  PlateButton& button = AddPlateButton(panel, "next", {Right, {-34, 0}, {148, 148}}, Plate::Action);
  story.NextSign = AddPicture(*button.Face, "more", {Middle, {0, 5}, {80, 80}}, "glyph-next").Owner();
  story.CloseSign = AddPicture(*button.Face, "end", {Middle, {0, 5}, {80, 80}}, "glyph-check").Owner();
  story.MainButton = button;
}

/// What is offered stands above the two answers.
Object& AddOffer(Object& screen, VideoOfferGUI& offer) {
  AddDarkness(screen);
  Object& panel = AddPopup(screen, {640, 440});
  PlateButton& no = AddPlateButton(panel, "no", {BottomLeft, {44, 40}, {148, 132}}, Plate::Steel);
  AddPicture(*no.Face, "sign", {Middle, {0, 5}, {72, 72}}, "glyph-close");
  PlateButton& video = AddPlateButton(panel, "video", {BottomRight, {-44, 40}, {384, 132}}, Plate::Action);
  AddPicture(*video.Face, "sign", {Middle, {0, 5}, {104, 104}}, "icon-video");
  offer.MainButton = no;
  offer.VideoButton = video;
  return panel;
}

void BuildRefillOffers(Object& canvas) {
  Object& repair = AddCover(canvas, "repair offer");
  Object& repairPanel = AddOffer(repair, repair.Add<RepairForAdGUI>());
  AddPicture(repairPanel, "kit", {Top, {0, -34}, {190, 190}}, "icon-wrench");

  Object& refill = AddCover(canvas, "refill offer");
  BulletForAdGUI& bullets = refill.Add<BulletForAdGUI>();
  Object& panel = AddOffer(refill, bullets);
  bullets.BulletImage = AddPicture(panel, "shell", {Top, {-90, -40}, {170, 170}}, "");
  bullets.BulletImage->keepsShape = true;
  bullets.AmountText = AddText(panel, {Top, {110, -60}, {230, 130}}, TitleStyle(112));
  bullets.AmountText->text.style.color = Amber;
  bullets.ContentText = AddText(panel, {Bottom, {0, 182}, {600, 60}}, TextStyleOf(30));
}

void BuildSpeechBubble(Object& root) {
  root.Add<UiRect>();
  Object& panel = AddPicture(root, "panel", {Bottom, {0, 8}, {300, 72}}, "ui-pill").Owner();
  panel.Add<HerpElement>();
  TextStyle style = TextStyleOf(34);
  style.wrap = false;
  TrackedMessageGUI& bubble = root.Add<TrackedMessageGUI>();
  bubble.Panel = panel.Find<UiRect>();
  bubble.Text = AddText(panel, {Middle, {0, 1}, {900, 60}}, style);
}

/// 10 units of the world, so that a tank with its barrel fills the picture.
void BuildTankRenderCamera(Object& root) {
  constexpr int Width = 1100, Height = 550;
  root.SetPosition({.55f, 2.05f, -240});
  Camera& camera = root.Add<Camera>();
  camera.fieldOfView = 1.194f;
  camera.sees = LayerBit(TankRenderCamera::StageLayer);
  camera.target = DrawTarget::Make(Width, Height);
  camera.SetEnabled(false);
  TankRenderCamera& filming = root.Add<TankRenderCamera>();
  filming.Camera = camera;
  filming.RT = camera.target;
}

}  // namespace

void BuildLevelScreens(Object& canvas) {
  AddCover(canvas, "speech bubbles").Add<TrackedMessagePoolGUI>();
  BuildPause(canvas);
  BuildVictory(canvas);
  BuildDefeat(canvas);
  BuildRevive(canvas);
  BuildRefillOffers(canvas);
  BuildStory(canvas);
  BuildLevelUp(canvas);
  BuildXpInfo(canvas);
  BuildMedal(canvas);
  BuildOptions(canvas);
  AddErrorPopup(canvas);
}

void RegisterLevelScreens() {
  Templates& templates = Engine::Current().Get<Templates>();
  templates.Register("TankRenderCamera", {}, BuildTankRenderCamera);
  templates.Register("TrackedMessage", {"interface"}, BuildSpeechBubble);
}

}  // namespace treadline
