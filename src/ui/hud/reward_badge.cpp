#include "ui/hud/reward_badge.h"

#include "components/purchases.h"
#include "components/unit.h"
#include "data/database/database_world.h"
#include "ecs/system.h"

namespace treadline {

void RewardDisplayGUI::Show() {
  Owner().SetActive(true);
  if (!world || (entity_.IsAlive() && !HasDestroy(entity_))) return;
  entity_ = world.CreateEntity();
  entity_.Set<RewardDisplayGUI>(Ref<RewardDisplayGUI>(this));
}

void RewardDisplayGUI::Hide() {
  Owner().SetActive(false);
  if (entity_.IsAlive()) SetDestroy(entity_, true);
}

void RewardDisplayGUI::SetState(bool isReady) {
  if (backgroundImage) backgroundImage->SetState(isReady);
}

void RewardDisplayGUI::OnWorldDisposing(const WorldDisposed& message) {
  if (entity_.IsAlive()) {
    ecs::Log("RewardDisplaySystem", "[RewardDisplayGUI] OnWorldDisposing: destroying alive entity",
             ecs::LogKind::Normal);
    SetDestroy(entity_, true);
  }
  WorldAuthoringBehaviour::OnWorldDisposing(message);
}

void RefillBadge::Set(bool visible, bool countVisible) const {
  if (Count) Count->SetActive(countVisible);
  if (!Video) return;
  if (visible)
    Video->Show();
  else
    Video->Hide();
}

/// Lights up the badges whose video is ready.
class RewardDisplaySystem final : public ecs::ExecuteSystem {
 public:
  explicit RewardDisplaySystem(Universe& universe) : ExecuteSystem(universe.SimulationWorld) {
    Steps().Each(world.GetEntities().With<RewardDisplayGUI>(), &RewardDisplaySystem::Display);
  }

 private:
  void Display(Entity entity) {
    const Ref<RewardDisplayGUI> badge = entity.Get<RewardDisplayGUI>();
    if (badge) badge->SetState(HasCanBePurchased(DatabaseWorld::GetEntityByGUID(badge->VideoEntityGUID)));
  }
};
SYSTEM(RewardDisplaySystem)

}  // namespace treadline
