#pragma once

#include "components/prelude.h"

namespace treadline {

/// Enemies aim, but fire no more on their own; all but soldiers with rockets.
void DisableEnemyAttack(const World& level);
void EnableEnemyAttack(const World& level);
/// Nobody fires while a line waits to be read; then those go on that fired before.
class CeaseFire {
 public:
  explicit CeaseFire(const World& level);
  CeaseFire(const CeaseFire&) = delete;
  CeaseFire& operator=(const CeaseFire&) = delete;
  ~CeaseFire();

 private:
  World level_;
  bool wasFighting_;
};
/// Whatever lessons forbid is allowed again.
void LiftRestrictions(const World& level);

}  // namespace treadline
