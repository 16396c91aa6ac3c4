#pragma once

#include "components/prelude.h"

namespace treadline {

/// A bridge of planks.
FLAG(WoodenBridge)

}  // namespace treadline
