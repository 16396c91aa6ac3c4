#pragma once

namespace treadline {

/// Registers all shells, rockets and bullets that guns fire.
void RegisterShells();

}  // namespace treadline
