#include "stage/hud.h"

#include "data/database/guids.h"
#include "presentation/canvases.h"
#include "presentation/herp_element.h"
#include "stage/screen_parts.h"
#include "ui/hud/attack_button.h"
#include "ui/hud/bullets.h"
#include "ui/hud/ingame_gui.h"
#include "ui/hud/joystick.h"
#include "ui/hud/level_buttons.h"
#include "ui/kit/touch_button.h"

// Thumbs own the lower corners, the fight owns the middle. Sizes are those of a screen 1080 high.

namespace treadline {

namespace {

/// Comes and goes with the rest, from the edge that it lies at.
void AddMotion(Object& widget, ShowDirection direction) {
  widget.Add<HerpElement>().Direction = direction;
  widget.Add<HerpKorvathBridge>();
}

void AddJoystick(Object& hud) {
  // The thumb may land anywhere around the ring.
  Object& area = AddBox(hud, "joystick", {BottomLeft, {0, 0}, {470, 440}});
  area.Add<Graphic>();
  UIJoystick& stick = area.Add<UIJoystick>();
  Image& ring = AddPicture(area, "ring", {BottomLeft, {200, 192}, {}, Middle}, "ui-joystick");
  Image& knob = AddPicture(ring.Owner(), "knob", {}, "ui-joystick-knob");
  stick.Frame = ring.Owner().Find<UiRect>();
  stick.Handle = knob.Owner().Find<UiRect>();
  stick.HandleImage = knob;
  AddMotion(area, ShowDirection::Left);
}

/// A plate with a shell and how many shots of it are left.
struct Plate {
  Image& face;
  Image& shell;
  CountLabel count;
};
Plate AddPlate(Object& parent, const Spot& spot, std::string_view face, std::string_view picture) {
  Image& plate = AddPicture(parent, "plate", spot, face);
  Image& shell = AddPicture(plate.Owner(), "picture", {Middle, {-6, 10}, {88, 88}}, picture);
  shell.keepsShape = true;
  Plate made{plate, shell, CountLabel()};
  made.count.Text = AddText(plate.Owner(), {BottomRight, {-12, 6}, {100, 48}}, TitleStyle(46, 5, Align::Right));
  return made;
}

void AddFireButton(Object& hud) {
  Object& area = AddBox(hud, "fire", {BottomRight, {-148, 180}, {290, 290}, Middle});
  area.Add<Graphic>();
  UIAttackButton& fire = area.Add<UIAttackButton>();
  AddPicture(area, "groove", {}, "ui-reload").color = {.12f, .11f, .08f, .8f};
  fire.Refill = AddPicture(area, "reload", {}, "ui-reload");
  fire.Refill->fill = Fill::Radial;
  fire.Button = AddPicture(area, "face", {Middle, {0, -2}, {216, 216}}, "");
  Plate loaded = AddPlate(area, {Middle, {-212, -75}, {122, 122}}, "ui-button-chosen", "");
  fire.BulletPanel = loaded.face.Owner();
  fire.BulletImage = loaded.shell;
  fire.Count.Text = loaded.count.Text;
  AddMotion(area, ShowDirection::Right);
}

void AddWaitingShells(Object& hud) {
  Plate plate = AddPlate(hud, {BottomRight, {-494, 101}, {122, 122}, Middle}, "ui-button", "");
  plate.face.takesPointer = true;
  Object& object = plate.face.Owner();
  object.Add<TouchButton>("Shells");
  object.Add<ButtonClickSoundBehaviour>();
  IngameMiniBulletDisplayGUI& display = object.Add<IngameMiniBulletDisplayGUI>(1);
  display.BulletImage = plate.shell;
  display.Count = plate.count;
  AddMotion(object, ShowDirection::Down);
}

void AddPauseButton(Object& hud) {
  Image& plate = AddPicture(hud, "pause", {TopRight, {-32, -22}, {88, 88}}, "ui-button");
  plate.takesPointer = true;
  AddPicture(plate.Owner(), "sign", {Middle, {0, 3}}, "glyph-pause");
  plate.Owner().Add<TouchButton>();
  plate.Owner().Add<ButtonClickSoundBehaviour>();
  plate.Owner().Add<PauseButton>();
  AddMotion(plate.Owner(), ShowDirection::Up);
}

}  // namespace

void BuildHud(Object& canvas) {
  Object& hud = AddCover(canvas, "hud");
  hud.Add<SafeAreaBehaviour>();
  AddJoystick(hud);
  AddFireButton(hud);
  AddWaitingShells(hud);
  AddPauseButton(hud);
  hud.Add<IngameGUI>();
}

}  // namespace treadline
