#pragma once

#include "components/prelude.h"
#include "engine/ui.h"

namespace treadline {

/// Makes a canvas as large as its design, whatever the window: by width, by height, or between the two.
class OptimizedCanvasScaler : public Component {
 public:
  Vec2 ReferenceResolution{1366, 768};
  float MatchWidthOrHeight = 0;  // 0: as wide as the screen, 1: as high
  void Enabled() override { ForceUpdate(); }
  void OnFrame() override;
  virtual void ForceUpdate();

 private:
  Vec2 screen_{};
};

struct CanvasUtility {
  static constexpr int REFERENCE_WIDTH = 1920, REFERENCE_HEIGHT = 1080;
};

/// The canvases of a scene are designed for 1920 x 1080. On wider screens there is more room at the sides, on higher
/// ones above and below.
class CanvasScaleUpdater final : public OptimizedCanvasScaler {
 public:
  void ForceUpdate() override;
};

/// What lies over what, from below. A screen without an order is that of its scene.
namespace ScreenOrder {
constexpr int Garage = -2, GarageFeedback = -1, Scene = 0, MapButtons = 1, Notices = 5, BackDialog = 6,
              PurchaseFeedback = 100, Fade = 900, Questions = 950, Loading = 1000, UpdateRequired = 1001,
              Developer = 1100, Advertisement = 2000;
}
/// Makes the object the root of a screen.
void AddScreenCanvas(Object& root, int order = ScreenOrder::Scene);

/// Keeps a rectangle where no camera or round corner of the device covers it.
class SafeAreaBehaviour final : public Component {
 public:
  explicit SafeAreaBehaviour(bool horizontalOnly = false) : HorizontalOnly(horizontalOnly) {}
  bool HorizontalOnly;
  void Started() override { OnFrame(); }
  void OnFrame() override;

 private:
  Rect area_{};
  Vec2 screen_{};
};

/// Outlives scenes. `isWidthMatch`: as wide as its design; else as high.
Canvas& MakeLastingCanvas(int layer, bool isWidthMatch, bool takesPointer, Vec2 design);

/// Canvases that outlive scenes, for popups that lie above everything.
class OverlayCanvas {
 public:
  static constexpr int DEFAULT_WIDTH = 1366, DEFAULT_HEIGHT = 768;
  /// The same one for the same wish.
  static Canvas& Get(int layer, bool isWidthMatch, bool takesPointer, int width = DEFAULT_WIDTH,
                     int height = DEFAULT_HEIGHT);
};

}  // namespace treadline
