#include "ui/hud/double_reward_button.h"

#include "components/purchases.h"
#include "data/database/database_world.h"
#include "data/database/guids.h"
#include "ecs/system.h"
#include "engine/ui.h"
#include "ui/kit/pictures.h"

namespace treadline {

static Entity Offer() { return DatabaseWorld::GetEntityByGUID(GUIDConstants::REWARD_X2); }

void DoubleRewardButton::Created() {
  LevelScreenButton::Created();
  UpdateBackground(false);
}

void DoubleRewardButton::OnShow(Universe& universe) {
  LevelScreenButton::OnShow(universe);
  if (!Offer().IsAlive()) return;
  Offer().Set<DoubleRewardButton>(Ref<DoubleRewardButton>(this));  // `DoubleRewardButtonSystem` finds the button there
  UpdateBackground(HasCanBePurchased(Offer()));
}

void DoubleRewardButton::OnHide(Universe&) {
  if (Offer().Has<DoubleRewardButton>()) Offer().Remove<DoubleRewardButton>();
}

void DoubleRewardButton::OnClick() {
  if (world) SetPurchaseDoubleReward(world.CreateEntity(), true);
}

void DoubleRewardButton::UpdateBackground(bool isVideoAvailable) {
  if (auto* icon = Owner().FindBelow<ImageBasedOnState>()) icon->SetState(isVideoAvailable);
  if (auto* button = Owner().FindBelow<PlateButton>()) SetPlate(*button, isVideoAvailable ? Plate::Buy : Plate::Grey);
}

/// Updates the button when a video becomes available or is no longer available.
class DoubleRewardButtonSystem final : public ecs::ExecuteSystem {
 public:
  explicit DoubleRewardButtonSystem(Universe& universe) : ExecuteSystem(universe.SimulationWorld) {}
  ~DoubleRewardButtonSystem() override {
    if (Offer().Has<DoubleRewardButton>()) Offer().Remove<DoubleRewardButton>();
  }

 private:
  void OnUpdate() override {
    const Entity offer = Offer();
    if (!offer.Has<DoubleRewardButton>() || HasCanBePurchased(offer) == isVideoAvailable_) return;
    isVideoAvailable_ = HasCanBePurchased(offer);
    if (const Ref<DoubleRewardButton> button = offer.Get<DoubleRewardButton>())
      button->UpdateBackground(isVideoAvailable_);
  }
  bool isVideoAvailable_ = false;
};
SYSTEM(DoubleRewardButtonSystem)

}  // namespace treadline
