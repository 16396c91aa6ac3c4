#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "components/enums.h"
#include "components/prelude.h"
#include "engine/localization.h"
#include "engine/text.h"
#include "engine/ui.h"
#include "presentation/herp_element.h"
#include "ui/kit/plate_button.h"

namespace treadline {

class DarknessGUI;

// What screens are put together from:
//   Object& plate = AddPicture(hud, "pause", {TopRight, {-32, -22}, {88, 88}}, "ui-button").Owner();
//   AddText(plate, {Middle}, TitleStyle(44), "II");

constexpr Vec2 TopLeft{0, 1}, Top{.5f, 1}, TopRight{1, 1}, Left{0, .5f}, Middle{.5f, .5f}, Right{1, .5f};
constexpr Vec2 BottomLeft{0, 0}, Bottom{.5f, 0}, BottomRight{1, 0};

constexpr Color Ink{.09f, .082f, .059f, 1}, Paper{.969f, .937f, .851f, 1}, Amber{.969f, .718f, .2f, 1},
    Faded{.72f, .72f, .62f, 1};

/// Where a part lies: from this point of its parent, so many units at 1920 x 1080. It is held by the same point of its
/// own unless another one is named.
struct Spot {
  Vec2 Corner = Middle, Position{}, Size{};
  Vec2 Held{-1, -1};
};

Object& AddBox(Object& parent, std::string_view name, const Spot& spot);
/// As large as its parent, but for a margin.
Object& AddCover(Object& parent, std::string_view name, float margin = 0);
/// A sprite of the interface. Without a size it is as large as it was drawn.
Image& AddPicture(Object& parent, std::string_view name, Spot spot, std::string_view sprite);
std::shared_ptr<Sprite> InterfaceSprite(std::string_view name);
/// The one place that knows the picture of a currency.
struct CurrencySpriteCache {
  static std::string_view Get(CurrencyTypeEnum currency);
};
Image& AddPicture(Object& parent, std::string_view name, const Spot& spot, CurrencyTypeEnum currency);
/// One from any sheet, which is in memory only while the picture is seen.
Image& AddLatePicture(Object& parent, const Spot& spot, std::string_view sheet, std::string_view sprite);

/// Draws nothing, and is there to be touched. It lets touches through while it can't be used.
using PointerRaycastReceiver = Graphic;

/// Letters for titles, numbers and buttons; over the scene they want an outline.
TextStyle TitleStyle(float size, float outline = 0, Align align = Align::Center);
/// Letters for sentences.
TextStyle TextStyleOf(float size, float outline = 0, Align align = Align::Center);
/// It shrinks until it fits into its size.
Label& AddText(Object& parent, const Spot& spot, const TextStyle& style, std::string_view text = {});
/// Stays in the player's language.
Label& AddText(Object& parent, const Spot& spot, const TextStyle& style, TextKey text);

/// In pixels.
Vec2 UpperEdgeOnScreen(const UiRect& rect);

/// Shows where the keys are.
Object& AddChosenFrame(Object& control);

/// Steel for the usual, one amber one on a screen for the way forward, green to pay, red for harm. Grey says that it
/// doesn't do now, and can be pressed all the same.
enum class Plate : uint8_t { Steel, Action, Buy, Danger, Grey };
PlateButton& AddPlateButton(Object& parent, std::string_view name, const Spot& spot, Plate plate);
/// With a sign instead of words.
PlateButton& AddPlateButton(Object& parent, std::string_view name, const Spot& spot, Plate plate, std::string_view sign,
                            float signSize = 72);

void SetPlate(PlateButton& button, Plate plate);
/// A plate with a word on it.
PlateButton& AddPlateButton(Object& parent, std::string_view name, const Spot& spot, Plate plate, TextKey word);

/// Parts side by side, or one below the other. Without a size of its own it is as large as they are, and so is a part.
Object& AddRow(Object& parent, const Spot& spot, float gap = 16);
Object& AddColumn(Object& parent, const Spot& spot, float gap = 16);
/// Parts of one size in lines, from the upper left.
GridLayout& AddGrid(Object& parent, const Spot& spot, int columns, Vec2 cell, float gap = 16);
/// A row in a window: finger, wheel and keys move it when it is longer.
Object& AddStrip(Object& parent, const Spot& spot, float gap = 16);
/// The same downwards.
Object& AddList(Object& parent, const Spot& spot, float gap = 16);
/// With room for the frame around it, and for words behind it if there are any.
Toggle& AddSwitch(Object& parent, const Spot& spot, std::string_view text = {});
/// For rows, columns, grids and strips whose parts are built anew.
void Clear(Object& row);

/// A whole amount, as the player's language writes it, whichever that is later.
void SetAmount(Label& label, double amount);

/// An icon and a number side by side, held where the spot says.
struct Amount {
  Ref<Image> Icon;
  Ref<Label> Text;
  void Set(double number) const;
  void SetCurrency(CurrencyTypeEnum currency) const;
};
Amount AddAmount(Object& parent, const Spot& spot, CurrencyTypeEnum currency, float size = 56, float outline = 0);
/// Of what is no currency.
Amount AddAmount(Object& parent, const Spot& spot, std::string_view icon, float size = 56, float outline = 0);
/// What it costs is what the button says.
PlateButton& AddPriceButton(Object& parent, const Spot& spot, CurrencyTypeEnum currency, Amount& price);
/// How much the player has of something, on a pill that can be pressed.
struct Counter {
  Ref<Button> Tap;
  Ref<Label> Text;
};
Counter AddCounter(Object& parent, const Spot& spot, std::string_view icon);
/// - and +, which repeat while they are held: the change is -1 or 1.
void AddStepper(Object& parent, const Spot& spot, std::function<void(int)> change);
/// Steps of an upgrade: so many of so many are done.
class Pips final : public Component {
 public:
  void Set(int done, int all);
};
Pips& AddPips(Object& parent, const Spot& spot);
/// A red sign at the corner of a button: something waits here. Hidden at first.
Object& AddBadge(Object& control, Vec2 corner = TopRight);

/// Darkens what lies behind, which can't be touched meanwhile; with a depth of 1 it is not seen either.
Object& AddShade(Object& screen, float depth = .72f);
/// Fills the screen behind a popup and takes all pointers there.
DarknessGUI& AddDarkness(Object& screen, float depth = .72f);
/// A plate of dark steel that comes up with its screen.
Object& AddPanel(Object& screen, const Spot& spot, ShowDirection direction);
/// One that comes when it is asked for.
Object& AddPopup(Object& screen, const Spot& spot, ShowDirection direction = ShowDirection::Scale);
/// The name of a panel, on a plate at its upper edge.
void AddTitle(Object& panel, TextKey text);

}  // namespace treadline
