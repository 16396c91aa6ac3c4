#pragma once

#include "engine/forward.h"

/// Tools that no room of the game uses. What the game begins to use moves down to the lowest floor that needs it.
namespace toolbox {

using namespace engine;

}  // namespace toolbox
