#pragma once

#include "engine/localization.h"
#include "ui/garage/garage_parts.h"

namespace treadline {

/// What the chosen tank costs while it is not the player's, or which level opens it.
class GarageTankPurchaseGUI final : public DrawnWidget<GarageTankPurchaseGUI> {
 public:
  Amount Price;
  Ref<PlateButton> PurchaseButton;
  Ref<LocalizedLabel> LockedText;
  Ref<HerpElement> Otherwise;  // stands there while the tank is the player's
  static void Build(Object& place, Object& otherwise);
  void OnShow(Universe& universe) override;

 protected:
  void OnClick() override;

 private:
  World world_;
};

}  // namespace treadline
