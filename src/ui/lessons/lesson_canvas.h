#pragma once

#include "components/prelude.h"
#include "engine/ui.h"

namespace treadline {

/// Whatever teaches lies above all popups, whichever was opened last. It makes room for the pause menu.
void BuildLessonCanvas(Object& canvas);

}  // namespace treadline
