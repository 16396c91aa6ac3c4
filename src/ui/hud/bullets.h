#pragma once

#include "authoring/entity_initializer.h"
#include "components/widgets.h"
#include "engine/ui.h"
#include "presentation/herp_element.h"
#include "ui/hud/count_label.h"
#include "ui/hud/reward_badge.h"

namespace treadline {

/// A plate that shows shells which wait; a tap loads them.
class IngameMiniBulletDisplayGUI final : public Component, public IGUI, public IIngameBulletDrawer {
 public:
  explicit IngameMiniBulletDisplayGUI(int slot = 1) : Index(slot) {}
  int Index;  // the ammunition slot; -1 once it was found empty
  Ref<Image> BulletImage;
  RefillBadge Refill;
  CountLabel Count;

  void Created() override;
  void OnShow(Universe& universe) override;
  void OnHide(Universe& universe) override;
  void OnClick();
  int SlotIndex() const override { return Index; }

 private:
  Entity entity_;
};

}  // namespace treadline
