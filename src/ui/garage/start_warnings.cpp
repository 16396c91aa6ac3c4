// Why a run can't begin, or should not yet: a commander says it.

#include "components/economy.h"
#include "components/level.h"
#include "components/records.h"
#include "components/text_keys.h"
#include "components/ui.h"
#include "data/database/story_list.h"
#include "ecs/system.h"
#include "game/common/fuel.h"
#include "messages/screens.h"

namespace treadline {

/// Says one line when the player's record gets a flag.
template <class Warning>
class GarageNotificationSystem : public ecs::ExecuteSystem {
 public:
  explicit GarageNotificationSystem(Universe& universe) : ExecuteSystem(universe.SimulationWorld), worlds_(universe) {
    Steps().Each(universe.PlayerWorld.GetEntities().WhenAdded<Warning>(),
                 &GarageNotificationSystem::UpdateInGarageEntity);
  }

 protected:
  virtual void UpdateInGarageEntity(Entity player) = 0;
  /// Answers with the story, which lives until it was read.
  Entity Say(LocalizedText line) {
    Story story;
    story.Campaign = CampaignTypeEnum::Ardennek;
    story.AudioDialogues = {-1};
    story.Localizations = {std::move(line)};
    const Entity told = world.CreateEntity();
    told.Set(story);
    return told;
  }
  Universe worlds_;
};

class OutOfAmmoNotificationSystem final : public GarageNotificationSystem<OutOfAmmoWarningComponent> {
 public:
  using GarageNotificationSystem::GarageNotificationSystem;

 private:
  void UpdateInGarageEntity(Entity) override { Say(LocalizedText(LocalizationKeys::out_of_ammo_warning)); }
};
SYSTEM(OutOfAmmoNotificationSystem)

class LowOnAmmoNotificationSystem final : public GarageNotificationSystem<LowOnAmmoWarningComponent> {
 public:
  using GarageNotificationSystem::GarageNotificationSystem;

 private:
  void UpdateInGarageEntity(Entity) override { Say(LocalizedText(LocalizationKeys::refill_warning)); }
};
SYSTEM(LowOnAmmoNotificationSystem)

/// After the line the shop opens where fuel is sold.
class NotEnoughFuelNotificationSystem final : public GarageNotificationSystem<NotEnoughFuelWarningComponent> {
 public:
  using GarageNotificationSystem::GarageNotificationSystem;

 private:
  void UpdateInGarageEntity(Entity) override {
    const auto cost = FuelRunUtility::TryGetRunFuelCost(worlds_);
    if (!cost) return;
    told_ = Say(LocalizedText(LocalizationKeys::not_enough_fuel_warning)
                    .With("required_fuel", *cost)
                    .With("current_fuel", FuelUtility::GetFuelAmount(worlds_.PlayerWorld)));
    isTold_ = true;
  }

  void OnUpdate() override {
    ExecuteSystem::OnUpdate();
    if (!isTold_ || told_.IsAlive()) return;
    isTold_ = false;
    if (HasInGarage(world)) world.Publish(ShowShopCommand{CurrencyTypeEnum::Fuel});
  }
  Entity told_;
  bool isTold_ = false;
};
SYSTEM(NotEnoughFuelNotificationSystem)

}  // namespace treadline
