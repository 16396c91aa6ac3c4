#pragma once

#include <span>

#include "components/enums.h"
#include "components/prelude.h"

namespace treadline {

struct BulletCollision;

/// Decides what a hit on a unit costs.
class IDamageResolver {
 public:
  virtual ~IDamageResolver() = default;
  /// The damage that is left of `damage`, and the part that was hit.
  virtual float ProcessCollision(const BulletCollision& hit, float damage, HitZoneEnum& zone) = 0;
};

/// A step of a lesson. Runs once in a frame until it is done.
class TutorialRoutine {
 public:
  virtual ~TutorialRoutine() = default;
  /// False when the step is done.
  virtual bool Advance() = 0;
};

/// Shows how long a unit still reloads.
class IReloadUI {
 public:
  virtual ~IReloadUI() = default;
  virtual void Show() = 0;
  /// From 1, just fired, down to 0.
  virtual void UpdateUI(float percentage) = 0;
  virtual void Hide() = 0;
};

/// The dotted line along which a shot would fly.
class ITrajectoryLine {
 public:
  virtual ~ITrajectoryLine() = default;
  virtual void SetReloading(bool reloading) = 0;
  /// Fewer than two points draw nothing; the last one is where it lands.
  virtual void Draw(std::span<const Vec3> points) = 0;
};

/// Something that comes and goes on the screen.
class ITransition {
 public:
  virtual ~ITransition() = default;
  virtual void OnTransition(float percentage) = 0;
  virtual void OnTransitionFinished(float percentage) = 0;
};

/// Asks whether the player wants to leave the game.
class IBackDialog {
 public:
  virtual ~IBackDialog() = default;
  virtual void Show() = 0;
};

/// Shows the shells of one ammunition slot.
class IIngameBulletDrawer {
 public:
  virtual ~IIngameBulletDrawer() = default;
  virtual int SlotIndex() const = 0;
};

/// Everything that lies over a level while it is played.
class IIngameGUI {
 public:
  virtual ~IIngameGUI() = default;
  virtual void HideChildren() = 0;
};

/// Asks whether the player wants to go on for a price; the game stands still meanwhile.
class IReviveForAdGUI {
 public:
  virtual ~IReviveForAdGUI() = default;
  /// Without a price only the video is offered.
  virtual void Show(int premiumPrice) = 0;
  virtual void Hide() = 0;
  virtual void SetCountdown(int seconds) = 0;
  virtual bool IsVisible() const = 0;
};

/// The bar over a unit.
class IStatusBar {
 public:
  virtual ~IStatusBar() = default;
  virtual bool HasBehaviourIcons() const = 0;
};

/// The mark over a rocket launcher; a tap on it calls for the machine gun.
class IRocketLauncherGUI {
 public:
  virtual ~IRocketLauncherGUI() = default;
  virtual void SetHidden() = 0;
  virtual void SetFacingRight(bool isRight) = 0;
  virtual void FadeIn() = 0;
  /// What the machine gun aims at.
  virtual Object& Target() const = 0;
};

/// The speech bubbles over units.
class ITrackedMessagePool {
 public:
  virtual ~ITrackedMessagePool() = default;
  /// Height in the world of the bubble over this object; false when there is none.
  virtual bool TryGetWorldHeight(const Object& speaker, float& height) const = 0;
};

}  // namespace treadline
