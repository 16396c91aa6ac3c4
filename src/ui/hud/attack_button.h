#pragma once

#include <memory>
#include <vector>

#include "authoring/entity_initializer.h"
#include "components/widgets.h"
#include "ecs/world.h"
#include "engine/ui.h"
#include "game/common/trigger.h"
#include "ui/hud/count_label.h"
#include "ui/hud/reward_badge.h"

namespace treadline {

/// The big red button. How it fires depends on the aim mode: at once, when let go, or aimed with the same finger.
class UIAttackButton final : public UniverseAuthoringBehaviour, public PointerTarget, public IIngameBulletDrawer {
 public:
  int Index = 0;  // the ammunition slot
  Ref<Image> Refill, Button, BulletImage;
  std::shared_ptr<Sprite> ActiveSprite, InactiveSprite;
  RefillBadge Badge;
  CountLabel Count{40, 90, 1000};
  Ref<UiRect> AimTransform;  // the mark that the aiming finger moves
  float AimRangeDown = 0, AimRangeUp = 0;

  static void Build(Object& hud);
  void OnCreate(Universe& worlds) override;
  int SlotIndex() const override { return Index; }
  void Show();
  void Hide();
  /// Lets go without a shot.
  void ResetInput();
  /// The finger aims no more; the gun stays where it points.
  void StopAim() { isAiming_ = false; }

  void OnAttack();
  /// Seconds that are left, of so many.
  void OnReloading(float left, float reloadTime);
  void OnReloadFinish();
  void RefreshUISprite();

 private:
  uint16_t Handles() const override { return UiEvent::Down | UiEvent::Up | UiEvent::DragPrepare | UiEvent::Drag; }
  void OnPointer(PointerEvent&) override;
  void Disabled() override { ResetInput(); }
  void OnFrame() override;
  void Adopt(Entity player);
  void OnPressBegin(const PointerEvent&);
  void EndPress();
  float AimOffset() const;
  void ApplyAimOffset(float offset);
  std::optional<float> AimHeight(const PointerEvent&) const;

  Entity uiEntity_, player_;
  Trigger trigger_{universe};
  int pointer_ = -1;
  bool isReloading_ = false, isHolding_ = false, isAiming_ = false;
  float aimRestY_ = 0, aimOriginY_ = 0;
  std::vector<ecs::Subscription> listening_;
};

}  // namespace treadline
