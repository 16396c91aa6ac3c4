#include "ui/kit/player_xp_popups.h"

#include <string>

#include "ecs/world.h"
#include "messages/screens.h"

namespace treadline {

void PlayerXpInfoGUI::OnUniverseInitializationCompleted(Universe& universe) {
  PopupGUI::OnUniverseInitializationCompleted(universe);
  asked_ = worlds.SimulationWorld.Subscribe<ShowPlayerXpInfoCommand>([this](const ShowPlayerXpInfoCommand&) {
    const PlayerXpUtility::State state = PlayerXpUtility::Read(FindPlayer(worlds.PlayerWorld));
    Bar->SetState(state);
    NextRewardText->text.Set(std::to_string(PlayerXpUtility::LevelUpReward(state.Level + 1)));
    Open();
  });
}

void PlayerLevelUpGUI::OnUniverseInitializationCompleted(Universe& universe) {
  PopupGUI::OnUniverseInitializationCompleted(universe);
  reached_ =
      worlds.SimulationWorld.Subscribe<ShowPlayerLevelUpCommand>([this](const ShowPlayerLevelUpCommand& reached) {
        LevelText->text.Set(std::to_string(reached.Level));
        RewardText->text.Set("+" + std::to_string(reached.Premium));
        Open();
      });
}

}  // namespace treadline
