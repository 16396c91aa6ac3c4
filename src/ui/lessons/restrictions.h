#pragma once

#include "components/prelude.h"

namespace treadline {

/// Enemies aim, but fire no more on their own.
void DisableEnemyAttack(const World& level);
void EnableEnemyAttack(const World& level);
/// Whatever lessons forbid is allowed again.
void LiftRestrictions(const World& level);

}  // namespace treadline
