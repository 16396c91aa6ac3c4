#pragma once

#include "components/prelude.h"
#include "engine/physics.h"

namespace treadline {

/// Stands beside a pole that ends the level.
struct IFinish {
  virtual ~IFinish() = default;
};

/// Whether the player's tank is what touches here; shells and others pass through triggers as well.
bool IsPlayer(const Contact& contact);

}  // namespace treadline
