#pragma once

#include "components/prelude.h"

namespace treadline {

/// Whether a shell or a blast leaves something whole because the enemy has fired it. He fells no scenery, bursts
/// neither boxes nor drums that lie about, and breaks no planks on which one of his own stands.
bool IsSpared(Entity shot, Entity target);

}  // namespace treadline
