#pragma once

#include "authoring/entity_listener.h"
#include "components/widgets.h"
#include "engine/ui.h"
#include "ui/kit/touch_button.h"

namespace treadline {

/// The mark over a rocket launcher. Its ring runs out while he loads; a tap calls for the machine gun.
class RocketLauncherEnemyGUI final : public Component, public IEntityListener, public IRocketLauncherGUI {
 public:
  static constexpr Vec3 CenterOffset{-0.25f, 1.5f, 0};
  static constexpr Vec2 FacePlace{0, 112}, FaceSize{160, 160};  // over his head, in units of the canvas
  Ref<Image> FrontSprite;
  Ref<UiRect> Face;
  Vec3 CenterPosition{};  // over the launcher, wherever the camera is

  void OnLinkEntity(Entity entity) override;
  void SetHidden() override;
  void SetFacingRight(bool isRight) override;
  void FadeIn() override { fadesTo_ = 1, SetOpen(true); }
  void FadeOut() { fadesTo_ = 0; }
  Object& Target() const override { return Owner(); }
  void OnClick();
  bool IsShown() const;
  /// The face. The key of the marks presses that of the nearest one.
  TouchButton& Touched() const;
  /// Puts the mark where the camera sees its middle.
  void Place();
  /// Its face never leaves the picture, nor lies under the buttons of the fight. Those of others who have been left
  /// behind stand between it and either edge.
  void StayInPicture(size_t othersLeft, size_t othersRight);

 private:
  void OnFrame() override;
  UiGroup& Group() const { return Owner().GetOrAdd<UiGroup>(); }
  void SetOpen(bool isOpen);

  Entity entity_;
  float fadesTo_ = 1, shown_ = 1;
};

/// Makes the template of the mark.
void RegisterTapTargets();
/// What the marks of a level stand on.
void AddWorldCanvas(Scene& scene);

}  // namespace treadline
