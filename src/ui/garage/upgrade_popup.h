#pragma once

#include "ui/garage/garage_upgrades.h"

namespace treadline {

/// One upgrade in detail, with its next step for sale. The cards stay in the light above the darkened garage.
class GarageUpgradeGUI final : public Popup<GarageUpgradeGUI> {
 public:
  Ref<TankInformationGUI> upgradeGUI;
  Ref<Image> Picture;
  Ref<Object> OwnedSign;
  Ref<Label> HeaderText, LevelText, UpgradeText;
  Ref<Pips> Progress;
  Ref<PlateButton> BuyButton;
  Amount Price;
  /// Lies above the darkness while this is open.
  Ref<Object> LinkedGUIs;
  /// `upgrades` stay within reach while it is open.
  static void Build(Object& popups, Object& upgrades);
  void Setup(Ref<TankInformationGUI> row);
  void OnBuyButton();
  void OnCloseButton() override;
  void OnFrame() override;

 private:
  Ref<Object> linkedParent_;
};

}  // namespace treadline
