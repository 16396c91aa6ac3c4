#pragma once

namespace treadline {

/// Salvos of artillery, placed in levels or called by radio, and their shells.
void RegisterStrikes();

}  // namespace treadline
