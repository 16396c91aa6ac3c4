#pragma once

#include "authoring/entity_listener.h"
#include "components/widgets.h"
#include "engine/ui.h"

namespace treadline {

/// The mark over a rocket launcher. Its ring runs out while he loads; a tap calls for the machine gun.
class RocketLauncherEnemyGUI final : public Component, public IEntityListener, public IRocketLauncherGUI {
 public:
  static constexpr Vec3 CenterOffset{-0.25f, 1.5f, 0};
  Ref<Image> FrontSprite;
  Vec3 CenterPosition{};  // over the launcher, wherever the camera is

  void OnLinkEntity(Entity entity) override;
  void SetHidden() override;
  void SetFacingRight() override;
  void FadeIn() override { fadesTo_ = 1, SetOpen(true); }
  void FadeOut() { fadesTo_ = 0; }
  Object& Target() const override { return Owner(); }
  void OnClick();
  bool IsShown() const;
  /// Puts the mark where the camera sees its middle, but never under the buttons of the fight.
  void Place();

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
