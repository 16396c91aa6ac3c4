#pragma once

namespace treadline {

/// Provides a consent service that doesn't ask at the start of the game, since no data leaves this computer. With
/// "Privacy" in the options, the player decides whether the game may store statistics on this computer.
void ProvideLocalConsent();

}  // namespace treadline
