#pragma once

#include <vector>

#include "components/enums.h"
#include "components/prelude.h"

namespace treadline {

/// The step of this kind that is in force on a tank of the player's; a dead entity when there is none.
Entity FindUpgradeInForce(const Entity& tank, UpgradeTypeEnum kind);

/// What a tank can still gain, and the price in gold for all of it at once.
struct RemainingUpgrades {
  std::vector<Entity> steps;  // of the database; those of a kind follow each other, from the lowest
  int price = 0;
};

/// `model` is the tank's record in the database.
RemainingUpgrades FindRemainingUpgrades(const Entity& tank, const Entity& model);

}  // namespace treadline
