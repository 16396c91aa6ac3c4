#include "game/common/aim_mode.h"

#include "components/player.h"

namespace treadline {

PlayerAimModeEnum PlayerAimModeUtility::GetEffectiveMode(const Universe& universe) {
  if (universe.SimulationWorld && HasForcedPlayerAimMode(universe.SimulationWorld))
    return GetForcedPlayerAimMode(universe.SimulationWorld).Value;
  return GetPersistentMode(universe.PlayerWorld);
}

PlayerAimModeEnum PlayerAimModeUtility::GetPersistentMode(const World& playerWorld) {
  if (!playerWorld || !playerWorld.HasSingleton<PlayerAimModeComponent>()) return PlayerAimModeEnum::AimAndRelease;
  return playerWorld.GetSingleton<PlayerAimModeComponent>().Value;
}

}  // namespace treadline
