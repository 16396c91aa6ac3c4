#pragma once

#include "engine/scene.h"

namespace treadline {

/// The options, hidden until somebody presses an `OptionsButton`.
void BuildOptions(engine::Object& canvas);

}  // namespace treadline
