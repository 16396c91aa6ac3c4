#include "ui/hud/revive_gui.h"

#include <cmath>
#include <string>

#include "components/economy.h"
#include "components/health.h"
#include "components/purchases.h"
#include "data/database/database_world.h"
#include "data/database/guids.h"
#include "ecs/requires_singleton.h"
#include "ecs/system.h"
#include "messages/combat.h"

namespace treadline {

void ReviveForAdGUI::Created() {
  VideoButton->clicked.Keep([this] { SetPurchaseRevive(worlds.SimulationWorld.CreateEntity(), true); });
  PremiumButton->clicked.Keep([this] { worlds.SimulationWorld.Publish(ReviveForPremium{}); });
  NoButton->clicked.Keep([this] { worlds.SimulationWorld.Publish(DeclineRevive{}); });
}

void ReviveForAdGUI::OnUniverseInitializationCompleted(Universe& universe) {
  PopupGUI::OnUniverseInitializationCompleted(universe);
  worlds.SimulationWorld.CreateEntity().Set<IReviveForAdGUI>(Ref<IReviveForAdGUI>(this));
}

void ReviveForAdGUI::Show(int premiumPrice) {
  PremiumPriceText->text.Set(std::to_string(premiumPrice));
  PremiumButton->Owner().SetActive(premiumPrice > 0);
  Open();
  pause_ = Engine::Current().HoldPause("revive");
  isVisible_ = true;
}

void ReviveForAdGUI::Hide() {
  Close();
  pause_.Release();
  isVisible_ = false;
}

void ReviveForAdGUI::SetCountdown(int seconds) {
  if (seconds == countdownSeconds_) return;
  countdownSeconds_ = seconds;
  CountdownText->text.Set(std::to_string(seconds));
}

class ReviveDisplaySystem final : public ecs::ExecuteSystem {
 public:
  explicit ReviveDisplaySystem(World& owner) : ExecuteSystem(owner), popup_(*this, world) {}

 private:
  void OnUpdate() override {
    IReviveForAdGUI* popup = popup_.Instance().Get();
    if (!popup) return;
    if (!HasReviveOffer(world)) {
      if (popup->IsVisible()) popup->Hide();
      return;
    }
    if (!popup->IsVisible()) popup->Show(Price());
    popup->SetCountdown(static_cast<int>(std::ceil(GetReviveOffer(world).Value)));
  }

  static int Price() {
    const Entity offer = DatabaseWorld::GetEntityByGUID(GUIDConstants::REVIVE);
    return HasPremiumCost(offer) ? GetPremiumCost(offer).Value : 0;
  }

  ecs::RequiresSingleton<IReviveForAdGUI> popup_;
};
SYSTEM(ReviveDisplaySystem)

}  // namespace treadline
