#pragma once

struct SDL_Window;

namespace engine {

/// Taskbars and switchers of windows show the picture `app-icon`. On Wayland they look for one themselves.
void GiveIcon(SDL_Window&);

}  // namespace engine
