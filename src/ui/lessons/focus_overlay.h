#pragma once

#include <array>

#include "authoring/entity_initializer.h"
#include "engine/task.h"
#include "engine/ui.h"
#include "presentation/herp_element.h"

namespace treadline {

/// The corners of the smallest upright rectangle around both, from the lower left and clockwise.
void SetWorldBounds(std::array<Vec3, 4>& corners, const UiRect& one, const UiRect& other);

/// Darkens the whole screen but for one control, and lets only this one be touched, and the X of the popup in front.
/// The light opens from its middle and follows what it lies on; when that goes, the darkness goes too. Of several calls
/// the latest counts.
class RectFadeGUI final : public Component, public IUniverseInitializationCompletedListener {
 public:
  struct FadeJob {
    Ref<UiRect> BasedOnTransform{};
    Ref<UiRect> Together{};              // lies in the same light
    std::array<Vec3, 4> WorldCorners{};  // without one
    bool FadeOverTime = true;
    /// Keys stay here. While it lies outside the light, what is in the light is only shown.
    Ref<Selectable> Control{};
  };
  static void Build(Object& canvas);

  void Fade(const FadeJob& job);
  /// Leaves no light.
  void FadeScreen(Ref<Selectable> control);
  /// What is dark can be pressed all the same, until the next call.
  void LetThrough() { SetBars(false); }
  void FadeOut();
  /// Ends when the latest call has done its work, or another one took over.
  Task<> Finished();

  /// Where the player is led.
  const Ref<Selectable>& Control() const { return job_.Control; }
  /// For a second it could not be pressed: it lies off the screen, or under something else of this scene.
  bool IsOutOfReach() const;

  void Created() override { Owner().SetActive(false); }
  void OnUniverseInitializationCompleted(Universe& universe) override;
  void OnFrame() override;
  void OnLate() override;

 private:
  static constexpr float Seconds = 0.3f;
  enum class State : uint8_t { Hidden, Framing, Covering, Leaving };
  void Begin(State state, const FadeJob& job);
  Vec2 PlaceOf(Vec2 pixel) const;
  Rect Light() const;
  void Place(Rect light);
  void SetBars(bool areThere);
  bool IsAsked() const;
  void ShowExit();
  void LookForControl();

  Ref<UiRect> left_, right_, top_, bottom_;
  Ref<UiRect> frame_;  // around the light
  Ref<UiRect> pane_;   // over what is only shown
  Ref<UiRect> exit_;   // stands for the X of the popup in front
  FadeJob job_;
  State state_ = State::Hidden;
  bool follows_ = false;  // goes with the transform
  bool bars_ = true;
  float passed_ = 0;  // seconds since the latest call
  float missed_ = 0;  // seconds for which the control could not be pressed
  int calls_ = 0;
};

/// Fades the background of a screen when something on it says so.
class UIBackgroundFadeBehaviour final : public Component, public IGUI {
 public:
  static constexpr float DURATION = 0.3f;
  void OnShow(Universe&) override {}
  void OnHide(Universe&) override {}
  Task<> Fade(int start, int end);
  void SetRenderer(float percentage);
};

}  // namespace treadline
