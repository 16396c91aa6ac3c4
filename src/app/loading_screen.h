#pragma once

#include <string_view>

#include "components/prelude.h"
#include "engine/assets.h"
#include "engine/graphics.h"
#include "engine/ui.h"

namespace treadline {

/// Stands in a scene that shows the loading screen's own picture: there the screen comes and goes unseen.
class ShowsLoadingPicture final : public Component {};

/// Covers the display while scenes change. Two pictures never shine through each other: it goes dark in between.
class LoadingGUI final : public Component {
 public:
  Ref<Graphic> Picture, Dark;

  /// Shows the picture of the campaign to which a scene belongs, or else the usual one.
  void PrepareFor(std::string_view scene);
  /// Goes on from what is covered already.
  Task<> StartIndicator();
  Task<> StopIndicator();
  /// How much of what lies below is covered.
  void SetTransition(float percentage) { group_->alpha = percentage; }
  /// Covers the display, marks the entity with `CanTransition`, waits for its `CanFade`, lifts, and marks it with
  /// `LoadingFinished`. A cancelled token lifts it at once; nothing more happens once the screen is destroyed.
  Task<> StartAnim(Entity passage, CancelToken token);

 private:
  void Created() override { group_ = Owner().Find<UiGroup>(); }
  Task<bool> Fade(float from, float to);
  void Cover(float share, bool throughDark);
  Ref<UiGroup> group_;
  AssetRef<Sprite> picture_{"loading", "loading"};
  float cover_ = 0;  // share of the way
  int fade_ = 0;
};

/// The template "LoadingGUI" and the scene that is open while others change.
void RegisterLoadingScreen();

/// A ring of dots that turns.
class LoadingCircle final : public Component {
 public:
  Ref<Object> Center;
  std::shared_ptr<Sprite> WhiteImage;
  float Distance = 60, Speed = -180, MinScale = 8, MaxScale = 22;
  int Amount = 10;

 private:
  void Started() override;
  void OnFrame() override;
  float rotation_ = 0;
};

}  // namespace treadline
