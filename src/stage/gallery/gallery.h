#pragma once

namespace treadline {

/// Everything that is drawn, page by page, as the game shows it: the scene "gallery", and "gallery/NAME" for each page.
void RegisterGallery();

}  // namespace treadline
