#pragma once

#include <vector>

#include "authoring/entity_initializer.h"
#include "engine/animation.h"
#include "engine/audio.h"
#include "engine/drawables.h"

namespace treadline {

/// Brings the tank into the first level. A new player comes over the river with it; for all others the craft lies
/// ashore already, and the tank stands before it. Found as the only one in the world of its scene.
class Level0PlayerSpawner final : public Component, public IUniverseInitializationCompletedListener {
 public:
  /// Where the tank stands on board, and where it starts when the craft has long landed.
  Ref<Object> DestinationTransform, AshoreTransform;
  /// What moves and sounds on the way.
  std::vector<Ref<Animator>> Animators;
  std::vector<Ref<SoundSource>> Audios;
  bool ShoreReached = false;

  void OnUniverseInitializationCompleted(Universe& universe) override;
  void SetOff();
  /// Until it is set ashore the tank goes where the craft goes.
  void TakeOnBoard(Entity tank);
  void OnShoreReached();
  /// From now on the tank drives by itself. It happens once the craft has landed and the run has begun.
  void SetTankAshore();

 private:
  Entity FindIntroduction() const;
  void Appear(const Object& place);
  void StartAshore();
  Task<> Land();
  Task<> Cross();
  void HoldTank(bool isHeld) const;

  World world_;
  Entity entity_, tank_;
  ecs::Subscription garage_, run_;
  bool hasStarted_ = false;
};

/// The craft itself. Its motion tells when it lies on the bank, and ends there.
class LandingCraftTank final : public Component {
 public:
  void OnShoreReached();

 private:
  void Started() override;
  Ref<Level0PlayerSpawner> spawner_;
  Ref<Animator> animator_;
};

}  // namespace treadline
