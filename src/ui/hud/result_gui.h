#pragma once

#include "components/level.h"
#include "engine/text.h"
#include "ui/kit/player_xp_bar.h"
#include "ui/kit/screen_gui.h"

namespace treadline {

/// What victory and defeat have in common: the tank of the run, its kills, and what they were worth.
class ResultGUI : public ScreenGUI, public IEntityInitializationCompletedListener {
 public:
  Ref<Label> EnemiesKilledValueText, EnemiesKilledRewardText;
  Ref<PlayerXpBarGUI> XpBar;
  /// Shows what the camera of the result screens films.
  Ref<Image> TankImage;
  void OnCreate(Universe& worlds) override;
  void OnEntityInitializationCompleted(World simulationWorld) override;

 protected:
  /// Takes over what the run was worth; nothing is shown yet.
  void FillRewards();
  /// Until the tank stands before the camera, for a few seconds at most.
  Task<> AwaitTank(CancelToken token);
  /// Fills the experience bar while the kills are counted, and celebrates a new level.
  Task<> PlayXp(CancelToken token);

  World world;
  PlayerXpRewardComponent xpReward{};

 private:
  int enemiesKilled_ = 0;
};

}  // namespace treadline
