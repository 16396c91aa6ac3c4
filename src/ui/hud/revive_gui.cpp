#include "ui/hud/revive_gui.h"

#include <cmath>
#include <string>

#include "components/economy.h"
#include "components/health.h"
#include "components/purchases.h"
#include "data/database/database_world.h"
#include "data/database/guids.h"
#include "ecs/system.h"
#include "engine/input.h"
#include "messages/combat.h"

namespace treadline {

void ReviveForAdGUI::Created() {
  VideoButton->clicked.Keep([this] { OnYesButton(); });
  PremiumButton->clicked.Keep([this] { OnPremiumButton(); });
  NoButton->clicked.Keep([this] { OnNoButton(); });
}

void ReviveForAdGUI::OnUniverseInitializationCompleted(Universe& universe) {
  world_ = universe.SimulationWorld;
  world_.CreateEntity().Set<IReviveForAdGUI>(Ref<IReviveForAdGUI>(this));
}

void ReviveForAdGUI::Show(int premiumPrice) {
  PremiumPriceText->text.Set(std::to_string(premiumPrice));
  PremiumButton->Owner().SetActive(premiumPrice > 0);
  Herp().Show();
  Darkness().Show();
  pause_ = Engine::Current().HoldPause("revive");
  isVisible_ = true;
  if (Engine::Current().Get<Input>().LastUsed() != Device::Screen)
    Engine::Current().Get<Ui>().Select(&VideoButton->Owner());
}

void ReviveForAdGUI::Hide() {
  Herp().Hide();
  Darkness().Hide();
  pause_.Release();
  isVisible_ = false;
}

void ReviveForAdGUI::SetCountdown(int seconds) {
  if (seconds == countdownSeconds_) return;
  countdownSeconds_ = seconds;
  CountdownText->text.Set(std::to_string(seconds));
}

void ReviveForAdGUI::OnYesButton() {
  if (world_) SetPurchaseRevive(world_.CreateEntity(), true);
}
void ReviveForAdGUI::OnPremiumButton() {
  if (world_) world_.Publish(ReviveForPremium{});
}
void ReviveForAdGUI::OnNoButton() {
  if (world_) world_.Publish(DeclineRevive{});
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
