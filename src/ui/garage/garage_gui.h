#pragma once

#include "components/enums.h"
#include "ui/garage/garage_parts.h"

namespace treadline {

/// The workshop between two runs. While its world is in the garage it is there, and so is every panel below it.
class GarageGUI final : public UniverseAuthoringBehaviour, public IEntityInitializationCompletedListener {
 public:
  /// Where keys and sticks begin.
  Ref<Selectable> First;
  static GarageGUI& Build(Object& canvas, CampaignTypeEnum campaign);
  void OnCreate(Universe& worlds) override;
  void OnEntityInitializationCompleted(World world) override;
  void OnFrame() override;

 private:
  void OnShow();
  void OnHide();
  ecs::Subscription entered_, left_;
  bool isLeaving_ = false;
};

/// What the player owns, at the upper right.
class GarageHeaderGUI final : public GaragePart<GarageHeaderGUI> {
 public:
  Ref<UiRect> Content;
};
/// Both sides go while something needs the whole view.
class GarageLeftGUI final : public GaragePart<GarageLeftGUI> {};
class GarageRightGUI final : public GaragePart<GarageRightGUI> {};

/// The way into the fight. Grey while the chosen tank is not bought.
class GaragePlayGUI final : public DrawnWidget<GaragePlayGUI> {
 public:
  Ref<Label> DifficultyText;
  Ref<LocalizedLabel> UnlockText;
  static GaragePlayGUI& Build(Object& screen);
  void Created() override;
  void OnShow(Universe& universe) override;
  void OnHide(Universe& universe) override;
  void Show();
  void Hide();
  void SetInteractable(bool state);
  /// What is to be known before the tank is bought.
  void SetAdvice(TextKey text) { UnlockText->Bind(LocalizedText(text)); }
  void SetCoveredByStartMission(bool isCovered);
  /// A disabled one is left alone by the systems.
  void Enable() { WidgetEntity().Enable(); }
  void Disable() { WidgetEntity().Disable(); }

 protected:
  void OnClick() override;

 private:
  Ref<PlateButton> button_;
  Ref<HerpElement> herp_;
  Ref<UIPulsing> pulsing_;
  World world_;
};

}  // namespace treadline
