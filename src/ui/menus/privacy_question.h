#pragma once

namespace treadline {

/// Nothing leaves this computer, so nobody is asked when the game starts. Who opens "Privacy" decides whether the game
/// may keep statistics here.
void ProvideLocalConsent();

}  // namespace treadline
