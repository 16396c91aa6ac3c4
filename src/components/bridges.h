#pragma once

#include "components/prelude.h"

namespace treadline {

/// A bridge of planks.
FLAG(WoodenBridge)

/// An enemy stands on these planks.
FLAG(CarriesEnemy)

}  // namespace treadline
