#pragma once

#include "components/enums.h"
#include "components/prelude.h"

namespace treadline {

/// What the player owns of a currency; a dead entity when nothing is known of it.
Entity FindHolding(const World& playerWorld, CurrencyTypeEnum currency);

/// The player's record of a kind of shell; a dead entity for one never owned.
Entity FindShells(const World& playerWorld, BulletTypeEnum type);

}  // namespace treadline
