#pragma once

#include "engine/scene.h"

namespace treadline {

/// The options, hidden until an `OptionsButton` is pressed.
void BuildOptions(engine::Object& canvas);

}  // namespace treadline
