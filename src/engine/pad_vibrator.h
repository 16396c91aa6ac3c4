#pragma once

#include <memory>

namespace engine {

struct Vibrator;

/// Shakes the gamepads while one of them is what the player uses.
std::unique_ptr<Vibrator> MakePadVibrator();

}  // namespace engine
