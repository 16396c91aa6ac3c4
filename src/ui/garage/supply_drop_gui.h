#pragma once

#include "messages/screens.h"
#include "ui/garage/gift_parts.h"

namespace treadline {

/// Leads from the garage to the supply drop, and says how long it still takes.
class SupplyDropButton final : public GiftButton<SupplyDropButton, ShowSupplyDropCommand> {};

/// What may be in a crate, and how likely it is.
class SupplyDropRewardCardGUI final : public Component {
 public:
  BundleItemLineGUI Item;
  Ref<Label> Chance;
  static void Build(GridLayout& cards, const Entity& reward, std::string_view chance);
};

/// A crate to open, and a second panel with what may be in it.
class SupplyDropGUI final : public Popup<SupplyDropGUI> {
 public:
  Ref<Object> QuestionMark, Opened;
  BundleItemLineGUI ItemDrawer;
  Ref<UiRect> NotificationLocation;  // where the gift rises
  Ref<PlateButton> ClaimButton, OddsBackButton;
  Ref<Label> ClaimButtonText;
  Ref<HerpElement> OddsHerp;
  Ref<GridLayout> RewardCards;

  static void Build(Object& canvas);
  /// Shows what was in the crate; without a reward the crate is closed.
  void Reveal(const Entity& reward);
  void OnInfoButton();
  void OnOddsBackButton();
  void OnCloseButton() override { IsOddsShown ? OnOddsBackButton() : Close(); }

 private:
  bool IsOddsShown = false;
};

}  // namespace treadline
