#include "game/common/finish.h"

#include "components/unit.h"
#include "game/common/unit_parts.h"

namespace treadline {

bool IsPlayer(const Contact& contact) { return contact.other && HasPlayer(UnitOf(&contact.other->Owner())); }

}  // namespace treadline
