#pragma once

#include "components/prelude.h"

namespace treadline {

// Whatever the player gains or spends of money and shells goes through here. Each change asks for a save.

/// Adds to a holding, up to the largest number; an amount below 1 changes nothing.
void AddTo(const Entity& holding, int amount);

/// Takes a price from a holding; one that is short of it stays as it is.
bool TakeFrom(const Entity& holding, int price);

/// Answers a purchase: takes the price, or opens the shop where that currency is sold.
bool Pay(const Entity& request, const Entity& holding, int price);

}  // namespace treadline
