#pragma once

#include "components/prelude.h"

namespace treadline {

/// Seconds since the last frame, as the game and as the clock count them.
struct DeltaTimeComponent {
  float Scaled, Unscaled;
};
WORLD_COMPONENT(DeltaTime, Scaled, Unscaled)

/// The scene that is open.
struct CurrentSceneComponent {
  SharedText Value;
};
WORLD_COMPONENT(CurrentScene, Value)

/// The scene that was open before.
struct PreviousSceneComponent {
  SharedText Value;
};
WORLD_COMPONENT(PreviousScene, Value)

/// An asset is on its way, and the simulation waits for it.
FLAG(LoadingAsset)

// How a change of scenes and the loading screen speak to each other, on one entity of the app world.

/// The screen covers the display: scenes may change behind it.
struct CanTransition {};
/// The new scene is ready to be seen.
struct CanFade {};
/// The screen is gone.
struct LoadingFinished {};

/// Whether the player looks at the game.
struct ApplicationFocusComponent {
  bool Value;
};
WORLD_COMPONENT(ApplicationFocus, Value)

/// The service that arranges the advertisements.
struct MediationPlatformComponent {
  SharedText Value;
};
WORLD_COMPONENT(MediationPlatform, Value)

/// What the player allowed the advertisers.
struct ConsentStateComponent {
  bool Gathered;
  SharedText ConsentStatus, LastError;
  int GdprApplies;
  bool Purpose1Consent;
  SharedText AdditionalConsent;
  bool IronSourceConsent, TapjoyConsent;
};
WORLD_COMPONENT(ConsentState, Gathered, ConsentStatus, LastError, GdprApplies, Purpose1Consent, AdditionalConsent,
                IronSourceConsent, TapjoyConsent)

/// The player is signed in to the platform's game service.
struct GameServiceLocalUser {};

enum class CreditsStage : uint8_t { Covering, Loading, SettingUp, Driving, Ending, Unloading };
/// Stands on the simulation's world while the credits run: how far they are.
struct CreditsStateMachine {
  CreditsStage Step;
};

}  // namespace treadline
