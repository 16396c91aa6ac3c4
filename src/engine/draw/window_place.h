#pragma once

#include <cstdint>

struct SDL_Window;

namespace engine {

/// How the player left the window. Stays with the device, since the save travels to others.
struct WindowPlace {
  int width = 0, height = 0;  // while it fills nothing
  int display = 0;
  enum class Fills : uint8_t { Nothing, Desktop, Display } fills = Fills::Nothing;

  /// For a window that opens, within the displays that are there now. A size that the engine is told counts more.
  static WindowPlace Recall();
  void Remember(SDL_Window*);
};

}  // namespace engine
