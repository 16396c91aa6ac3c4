#pragma once

#include <cstdint>
#include <vector>

#include "components/enums.h"
#include "components/prelude.h"
#include "components/unit.h"

namespace treadline {

/// The tank that the player drives in a level.
class PlayerTank {
 public:
  explicit PlayerTank(const World& level)
      : tanks_(level.GetEntities().With<PlayerComponent>().Without<DestroyComponent>().AsSet()) {}
  /// A dead entity while there is none.
  Entity Get() const { return tanks_.IsEmpty() ? Entity::Dummy : tanks_.GetFirstEntity(); }

 private:
  ecs::EntitySet tanks_;
};

/// The player's record of the tank chosen for a campaign; a dead entity when there is none.
Entity FindSelectedTank(const World& playerWorld, CampaignTypeEnum campaign);

/// Map and level show a tank that the player owns. One that was only looked at gives way to the own one before it;
/// saves that don't know that yet have the strongest.
void TakeOwnTank(const World& playerWorld, CampaignTypeEnum campaign);

/// The database record of that tank, or of the campaign's first one.
Entity SelectedTankModel(const World& playerWorld, CampaignTypeEnum campaign);

/// The upgrade levels in force for that tank, as database records: those it has bought, or the first of each kind.
std::vector<Entity> SelectedUpgrades(const World& playerWorld, CampaignTypeEnum campaign);

}  // namespace treadline
