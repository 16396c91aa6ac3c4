#pragma once

namespace treadline {

/// Nothing leaves this computer, so the game starts without a question. "Privacy" in the options decides whether the
/// game may keep statistics here.
void ProvideLocalConsent();

}  // namespace treadline
