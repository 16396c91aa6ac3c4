#pragma once

#include "authoring/entity_initializer.h"
#include "authoring/entity_listener.h"
#include "core/signal.h"
#include "data/database/guids.h"

namespace treadline {

/// The force of an explosion: it spreads for a moment and destroys the scenery that it reaches. The enemy's own leaves
/// it standing: he would only fell it on himself.
class DestroyBlast final : public Component, public IEntityListener {
 public:
  static constexpr float MaxRadius = 1.5f;
  void OnLinkEntity(Entity) override;

 private:
  void OnFixedStep() override;
  Entity explosion_;
  float radius_ = 0;
};

/// Scenery that one blast destroys, but not in its first second.
class DestroyableObject final : public WorldAuthoringBehaviour, public IEntityListener {
 public:
  Signal<> destroyed;
  bool IsWanted = true;  // whether it is worth a shell
  int64_t Remains = GUIDConstants::DEATH_EXPLOSION_EFFECT;
  void OnLinkEntity(Entity) override;
  void Damage();
  /// Without a burst: something heavy came down on it. Says whether it still stood.
  bool BreakDown();

 private:
  void Started() override;
  Entity entity_;
  double standsSince_ = 0;
  bool isDestroyed_ = false;
};

}  // namespace treadline
