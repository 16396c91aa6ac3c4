#include "engine/problem_box.h"

#include <SDL.h>

namespace engine {

void ShowProblem(const std::string& text) {
  SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, "Treadline", text.c_str(), nullptr);
}

}  // namespace engine
