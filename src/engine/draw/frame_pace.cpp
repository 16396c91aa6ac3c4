#include "engine/draw/frame_pace.h"

#include <SDL.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <thread>

#include "engine/files.h"

namespace engine {

void FramePace::Wait(double frameBegan, int frameRate) {
  // The display's own rhythm ends the wait; this only keeps frames from running ahead of it. Where it can't show a
  // picture for two refreshes, the frames keep the time themselves, and no margin may add up.
  constexpr double Margin = 0.002;
  const double length = 1.0 / std::max(frameRate, 1), ahead = frameBegan + length - Margin;
  nextDue_ = std::max(nextDue_ + length, ahead);
  const double wait = (HoldPictures(frameRate) ? ahead : nextDue_) - WallClock::Steady();
  if (wait > 0) std::this_thread::sleep_for(std::chrono::duration<double>(wait));
}

bool FramePace::HoldPictures(int frameRate) {
  constexpr float Usual = 60, Hair = 0.1f;  // 59.94 refreshes a second count as 60
  SDL_Window* window = SDL_GL_GetCurrentWindow();
  SDL_DisplayMode mode{};
  const bool isKnown = window && SDL_GetCurrentDisplayMode(std::max(SDL_GetWindowDisplayIndex(window), 0), &mode) == 0;
  const float refreshRate = isKnown && mode.refresh_rate > 0 ? static_cast<float>(mode.refresh_rate) : Usual;
  const int wanted = std::max(static_cast<int>(std::ceil(refreshRate / static_cast<float>(frameRate) - Hair)), 1);
  if (std::exchange(refreshes_, wanted) == wanted) return holds_;
  if (wanted > 1) return holds_ = SDL_GL_SetSwapInterval(wanted) == 0 && SDL_GL_GetSwapInterval() == wanted;
  if (SDL_GL_SetSwapInterval(-1) != 0) SDL_GL_SetSwapInterval(1);
  return holds_ = true;
}

}  // namespace engine
