#pragma once

namespace treadline {

/// A quiet road with a board for each of its makers.
void RegisterCredits();

}  // namespace treadline
