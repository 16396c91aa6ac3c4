#pragma once

#include "authoring/entity_initializer.h"
#include "engine/animation.h"
#include "engine/drawables.h"

namespace treadline {

/// Marks the start or, with a finish beside it, the end of a level. The flag changes when the player passes the end.
class FlagPoleBehaviour final : public Component, public IUniverseInitializationCompletedListener {
 public:
  Ref<SpriteDrawable> FlagRenderer;
  std::shared_ptr<Sprite> SecondaryFlag;

  void OnUniverseInitializationCompleted(Universe& universe) override;
  /// The flag's animation is where the new one goes up.
  void OnFlagChange();

 private:
  void Started() override;
  void TriggerBegin(const Contact& contact) override;
  Ref<Animator> animator_;
  World world_;
  bool needsAnimation_ = false, isLevelEnd_ = false, isTriggered_ = false;
};

}  // namespace treadline
