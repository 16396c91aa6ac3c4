#pragma once

namespace treadline {

/// Share of the full hit points that is repaired after so many seconds of holding the button: slow at first, then
/// ever faster, in the end steady.
float GetRepairedFraction(float seconds);

}  // namespace treadline
