#include "game/common/finish.h"

#include "components/unit.h"
#include "data/database/entity_authoring.h"

namespace treadline {

bool IsPlayer(const Contact& contact) {
  const Object* touching = contact.other ? &contact.other->Owner() : nullptr;
  const auto* unit = touching ? touching->FindAbove<EntityAuthoringBehavior>() : nullptr;
  return unit && HasPlayer(unit->Entity);
}

}  // namespace treadline
