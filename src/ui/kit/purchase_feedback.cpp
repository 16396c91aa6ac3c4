#include <algorithm>
#include <string>

#include "components/economy.h"
#include "components/purchases.h"
#include "components/records.h"
#include "components/unit.h"
#include "ecs/system.h"
#include "engine/engine.h"
#include "presentation/canvases.h"
#include "ui/kit/kit.h"

// What was bought rises above its button and fades: "+360" with a wrench.

namespace treadline {

namespace {

class PurchaseContentGUI final : public Component {
 public:
  explicit PurchaseContentGUI(Vec2 start) : Start(start) {}
  const Vec2 Start;
  void Created() override { Owner().Find<UiGroup>()->alpha = 0; }
  void OnFrame() override {
    constexpr float Speed = 50, Seconds = 1, FadeFrom = 0.8f;
    const float delta = Engine::Current().Now().delta;
    time_ += delta;
    Owner().Find<UiRect>()->position.y += Speed * delta;
    Owner().Find<UiGroup>()->alpha = std::clamp((Seconds - time_) / (Seconds - FadeFrom), 0.0f, 1.0f);
    if (time_ >= Seconds) Destroy(Owner());
  }

 private:
  float time_ = 0;
};

void Show(const PurchaseContentNotification& gain) {
  Object& canvas = OverlayCanvas::Get(ScreenOrder::PurchaseFeedback, true, false, 1920, 1080).Owner();
  const std::optional<Vec2> place = canvas.Find<UiRect>()->FromScreen(gain.Position);
  if (!place) return;
  for (PurchaseContentGUI* before : canvas.FindAllBelow<PurchaseContentGUI>())
    if (before->Start == *place) Destroy(before->Owner());
  const Amount line = AddAmount(canvas, {Middle, *place}, CurrencyTypeEnum::Soft, 84, 9);
  line.Icon->sprite = gain.Sprite;
  line.Icon->Owner().SetActive(gain.Sprite != nullptr);
  line.Text->text.Set(gain.Text);
  Object& label = *line.Text->Owner().Parent();
  label.GetOrAdd<UiGroup>();
  label.Add<PurchaseContentGUI>(*place);
}

}  // namespace

class PurchaseSuccessfulDisplaySystem final : public ecs::ExecuteSystem {
 public:
  explicit PurchaseSuccessfulDisplaySystem(Universe& universe) : ExecuteSystem(universe.SimulationWorld) {
    Steps()
        .EachBuffered(world.GetEntities()
                          .With<PurchaseButtonUIStateComponent>()
                          .WhenAdded<PurchaseStateComponent>()
                          .WhenChanged<PurchaseStateComponent>(),
                      &PurchaseSuccessfulDisplaySystem::OnAnswered)
        .EachBuffered(world.GetEntities().WhenAdded<PurchaseContentNotification>(),
                      &PurchaseSuccessfulDisplaySystem::OnGained);
  }

 private:
  void OnAnswered(Entity request) {
    const PurchaseButtonUIStateComponent& button = GetPurchaseButtonUIState(request);
    if (!HasPurchaseState(request) || !GetPurchaseState(request).IsSuccess || !button.Location) return;
    const bool isTank = HasPurchaseTank(request);
    Show({"+" + NameOf(request), isTank ? nullptr : button.Image, UpperEdgeOnScreen(*button.Location)});
  }

  void OnGained(Entity notification) {
    Show(notification.Get<PurchaseContentNotification>());
    SetDestroy(notification, true);
  }

  static std::string NameOf(Entity request) {
    if (HasPurchaseTank(request) && HasDatabaseEntity(request) && HasDisplayName(GetDatabaseEntity(request).Value))
      return GetDisplayName(GetDatabaseEntity(request).Value).Value.String();
    const bool isOne = HasPurchaseTank(request) || HasPurchaseCamouflage(request) || HasPurchaseUpgrade(request);
    return isOne || !HasAmount(request) ? std::string() : std::to_string(GetAmount(request).Value);
  }
};
SYSTEM(PurchaseSuccessfulDisplaySystem)

}  // namespace treadline
