#pragma once

#include "engine/forward.h"

/// Small tools that few need. What many rooms begin to use moves down to `core/`.
namespace toolbox {

using namespace engine;

}  // namespace toolbox
