#pragma once

namespace treadline {

/// Templates of every tank that somebody drives: the player's, the allies' and the enemies'.
void RegisterTanks();

}  // namespace treadline
