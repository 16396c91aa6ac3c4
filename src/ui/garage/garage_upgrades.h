#pragma once

#include <map>
#include <string>

#include "ui/garage/garage_parts.h"

namespace treadline {

/// What a card costs, on a green plate while the player has as much. A card is one button, so this is none.
struct PriceSign {
  Ref<Image> Plate;
  Amount Price;
  void SetPurchasable(bool isPurchasable) const;
};

/// One of the three things that can be improved on the chosen tank: how good it is, and how far it can go.
class TankInformationGUI final : public GaragePart<TankInformationGUI> {
 public:
  UpgradeTypeEnum Type{};
  Ref<Image> TypeImage, GlobalPercentageImage, MaxMarkImage;
  Ref<Object> OwnedSign;
  Ref<UiRect> MaxParentRT;
  Ref<Label> NameText, ValueText, LevelText, NextText;
  Ref<Pips> LevelProgress;
  Ref<UIPulsing> Pulsing;
  PriceSign NextPrice;
  Entity currentDatabaseEntity, nextDatabaseEntity;
  int currentLevel = 0, maxLevel = 0;
  bool canPurchaseNextLevel = false, TankUnlocked = false;
  void SetMaxFromPercentage(float percentage);
};

/// What is pressed on such a row, beside what it shows.
class UpgradeButtonGUI final : public DrawnWidget<UpgradeButtonGUI> {
 public:
  UpgradeTypeEnum UpgradeType{};

 protected:
  void OnClick() override { SetClicked(Owner().Find<TankInformationGUI>()->PartEntity(), true); }
};

/// All remaining steps of the tank at once, for gold.
class FullUpgradeButtonGUI final : public Component {
 public:
  PriceSign Price;
  Entity PurchaseAllUpgradeEntity;
  void Show() { Owner().FindAbove<HerpElement>()->Show(); }
  void Hide() { Owner().FindAbove<HerpElement>()->Hide(); }
  void OnClick();
};

/// The lower left of the garage: what the tank can do, and what it could.
class TankStatusGUI final : public GaragePart<TankStatusGUI> {
 public:
  Ref<UiRect> TutorialRect;
  Ref<FullUpgradeButtonGUI> FullUpgradeButton;
  static void Build(Object& place);
};

}  // namespace treadline
