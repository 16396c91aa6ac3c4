#include "stage/level_screens.h"

#include "components/text_keys.h"
#include "presentation/screen_fade.h"
#include "stage/screen_parts.h"
#include "ui/hud/level_buttons.h"
#include "ui/hud/pause_gui.h"

namespace treadline {

namespace {

/// Fills the screen behind a popup and takes all pointers there.
DarknessGUI& AddDarkness(Object& screen) {
  Object& shade = AddCover(screen, "darkness");
  Image& image = shade.Add<Image>();
  image.color = {.05f, .055f, .04f, .72f};
  return shade.Add<DarknessGUI>();
}

/// A plate of dark steel that comes up with its screen.
Object& AddPanel(Object& screen, const Spot& spot, ShowDirection direction) {
  Object& panel = AddPicture(screen, "panel", spot, "ui-panel").Owner();
  panel.Find<Image>()->takesPointer = true;
  panel.Add<HerpElement>().Direction = direction;
  panel.Add<HerpKorvathBridge>();
  return panel;
}

void AddTitle(Object& panel, TextKey text) {
  Object& plate = AddPicture(panel, "title", {Top, {0, 10}, {520, 104}, Middle}, "ui-title").Owner();
  AddText(plate, {Middle, {0, 1}, {400, 90}}, TitleStyle(68)).Owner().Add<LocalizedLabel>().Bind(LocalizedText(text));
}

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
  PauseGUI& pause = screen.Add<PauseGUI>();
  pause.First = resume;
  pause.LevelDisplayText = AddText(panel, {Bottom, {0, 18}, {700, 30}}, TextStyleOf(26));
}

}  // namespace

void BuildLevelScreens(Object& canvas) { BuildPause(canvas); }

}  // namespace treadline
