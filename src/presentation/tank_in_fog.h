#pragma once

namespace treadline {

/// Where the player's tank is drawn while it stands in fog: before it, but for a thin veil.
inline constexpr int TankInFogOrder = 71;

}  // namespace treadline
