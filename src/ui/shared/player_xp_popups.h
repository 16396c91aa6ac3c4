#pragma once

#include "ui/kit/player_xp_bar.h"
#include "ui/kit/waiting_popup.h"

namespace treadline {

/// What experience is good for, and what the next level pays.
class PlayerXpInfoGUI final : public PopupGUI {
 public:
  Ref<PlayerXpBarGUI> Bar;
  Ref<Label> NextRewardText;
  static void Build(Object& canvas);
  void OnUniverseInitializationCompleted(Universe& universe) override;

 private:
  ecs::Subscription asked_;
};

/// Celebrates a new level of experience.
class PlayerLevelUpGUI final : public WaitingPopup {
 public:
  Ref<Label> LevelText, RewardText;
  Ref<Image> RewardIcon;
  static void Build(Object& canvas);
  void OnUniverseInitializationCompleted(Universe& universe) override;
  /// What it pays rises from the panel; the player has it already.
  void OnCloseButton() override;

 private:
  ecs::Subscription reached_;
};

}  // namespace treadline
