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
#include "ui/garage/ammunition.h"

namespace treadline {

/// Says one line when the player's record gets a flag, and then leads to where the matter can be mended.
template <class Warning>
class GarageNotificationSystem : public ecs::ExecuteSystem {
 public:
  explicit GarageNotificationSystem(Universe& universe) : ExecuteSystem(universe.SimulationWorld), worlds_(universe) {
    Steps().Each(universe.PlayerWorld.GetEntities().WhenAdded<Warning>(),
                 &GarageNotificationSystem::UpdateInGarageEntity);
  }

 protected:
  virtual void UpdateInGarageEntity(Entity player) = 0;
  /// The line was read.
  virtual void LeadOn() {}
  void Say(LocalizedText line) {
    Story story;
    story.Campaign = CampaignTypeEnum::Ardennek;
    story.AudioDialogues = {-1};
    story.Localizations = {std::move(line)};
    told_ = world.CreateEntity();  // it lives until it was read
    told_.Set(story);
    isTold_ = true;
  }
  Universe worlds_;

 private:
  void OnUpdate() override {
    ExecuteSystem::OnUpdate();
    if (!isTold_ || told_.IsAlive()) return;
    isTold_ = false;
    if (HasInGarage(world)) LeadOn();
  }
  Entity told_;
  bool isTold_ = false;
};

class OutOfAmmoNotificationSystem final : public GarageNotificationSystem<OutOfAmmoWarningComponent> {
 public:
  using GarageNotificationSystem::GarageNotificationSystem;

 private:
  void UpdateInGarageEntity(Entity) override { Say(LocalizedText(LocalizationKeys::out_of_ammo_warning)); }
  void LeadOn() override {
    for (const Entity counter : world.GetEntities().With<BulletDisplayGUI>().AsSet().Buffered())
      if (counter.Get<BulletDisplayGUI>()->Type == BulletTypeEnum::Normal) return SetClicked(counter, true);
  }
};
SYSTEM(OutOfAmmoNotificationSystem)

class LowOnAmmoNotificationSystem final : public GarageNotificationSystem<LowOnAmmoWarningComponent> {
 public:
  using GarageNotificationSystem::GarageNotificationSystem;

 private:
  void UpdateInGarageEntity(Entity) override { Say(LocalizedText(LocalizationKeys::refill_warning)); }
};
SYSTEM(LowOnAmmoNotificationSystem)

class NotEnoughFuelNotificationSystem final : public GarageNotificationSystem<NotEnoughFuelWarningComponent> {
 public:
  using GarageNotificationSystem::GarageNotificationSystem;

 private:
  void UpdateInGarageEntity(Entity) override {
    const auto cost = FuelRunUtility::TryGetRunFuelCost(worlds_);
    if (!cost) return;
    Say(LocalizedText(LocalizationKeys::not_enough_fuel_warning)
            .With("required_fuel", *cost)
            .With("current_fuel", FuelUtility::GetFuelAmount(worlds_.PlayerWorld)));
  }
  void LeadOn() override { world.Publish(ShowShopCommand{CurrencyTypeEnum::Fuel}); }
};
SYSTEM(NotEnoughFuelNotificationSystem)

}  // namespace treadline
