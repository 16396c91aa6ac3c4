#pragma once

#include <string>

namespace engine {

/// Says in a window of the system's own why the game can't start, and waits until the player has read it.
void ShowProblem(const std::string& text);

}  // namespace engine
