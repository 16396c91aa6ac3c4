#pragma once

namespace treadline {

/// Registers the templates of the screen fade, notices and the back dialog, which can appear above any scene.
void RegisterGlobalOverlays();

}  // namespace treadline
