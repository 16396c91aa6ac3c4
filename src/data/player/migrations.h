#pragma once

#include "components/prelude.h"

namespace treadline {

/// Versions of the save.
struct SaveVersion {
  static constexpr int InitialRelease = -994, CampaignStarUnlock = 22, Current = 23;
};

/// Gives a player of any version what came since. Every step does only what is still missing, so all of them run at
/// every start.
void Migrate(Entity player);

/// Gives a player the money and shells that nobody can lack; only a damaged save does. False when all is there.
bool MendHoldings(Entity player);

/// A new player, as of the first release.
Entity CreateNewPlayer(World world);

}  // namespace treadline
