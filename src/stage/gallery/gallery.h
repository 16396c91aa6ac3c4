#pragma once

namespace treadline {

/// Registers pages for developers that show all tanks, effects, landscapes and images as the game draws them: the scene
/// "gallery" with the first page, and a scene "gallery/NAME" for each.
void RegisterGallery();

}  // namespace treadline
