#pragma once

namespace treadline {

/// Tells the engine of everything that scenes are made of. Once, before the first scene opens.
void RegisterStage();

}  // namespace treadline
