#include <SDL.h>

#include <algorithm>

#include <glm/geometric.hpp>

#include "engine/app.h"
#include "engine/input.h"

namespace engine {

Input::~Input() {
  for (SDL_GameController* pad : pads_) SDL_GameControllerClose(pad);
}

/// Fingers are counted from 1, and a number is used again when its finger has left.
int Input::FingerNumber(int64_t finger, bool ends) {
  auto place = std::find(fingers_.begin(), fingers_.end(), finger);
  if (place == fingers_.end()) place = std::find(fingers_.begin(), fingers_.end(), NoFinger);
  if (place == fingers_.end()) place = fingers_.insert(fingers_.end(), finger);
  *place = ends ? NoFinger : finger;
  return static_cast<int>(place - fingers_.begin()) + 1;
}

void Input::Feed(const SDL_Event& event) {
  // The system counts from the upper left, as a share of the window; we count pixels from the lower left.
  const auto toPixel = [](float x, float y) { return Vec2(x, 1 - y) * Engine::Current().Get<App>().ScreenSize(); };
  const auto finger = [&](Phase phase) {
    const SDL_TouchFingerEvent& touch = event.tfinger;
    FeedTouch({FingerNumber(touch.fingerId, phase == Phase::Ended), toPixel(touch.x, touch.y), phase});
  };
  const auto mouse = [&](uint32_t windowId, uint32_t which, int x, int y, bool down) {
    SDL_Window* window = SDL_GetWindowFromID(windowId);
    // Fingers come as fingers; their imitation of a mouse is not wanted.
    if (which == SDL_TOUCH_MOUSEID || window == nullptr) return;
    int width = 0, height = 0;
    SDL_GetWindowSize(window, &width, &height);
    const Vec2 share = Vec2(x, y) / Vec2(std::max(width, 1), std::max(height, 1));
    FeedMouse(toPixel(share.x, share.y), down);
  };
  switch (event.type) {
    case SDL_KEYMAPCHANGED:
      keysRenamed();
      break;
    case SDL_KEYDOWN:
      if (event.key.keysym.scancode == SDL_SCANCODE_BACKSPACE) FeedText("\b");
      if (event.key.repeat == 0) FeedKey(event.key.keysym.scancode, true);
      break;
    case SDL_KEYUP:
      FeedKey(event.key.keysym.scancode, false);
      break;
    case SDL_TEXTINPUT:
      FeedText(event.text.text);
      break;
    case SDL_MOUSEMOTION:
      mouse(event.motion.windowID, event.motion.which, event.motion.x, event.motion.y,
            (event.motion.state & SDL_BUTTON_LMASK) != 0);
      break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
      if (event.button.button != SDL_BUTTON_LEFT) break;
      mouse(event.button.windowID, event.button.which, event.button.x, event.button.y,
            event.type == SDL_MOUSEBUTTONDOWN);
      break;
    case SDL_MOUSEWHEEL:
      FeedWheel({event.wheel.preciseX, event.wheel.preciseY});
      break;
    case SDL_FINGERDOWN:
      finger(Phase::Began);
      break;
    case SDL_FINGERMOTION:
      finger(Phase::Held);
      break;
    case SDL_FINGERUP:
      finger(Phase::Ended);
      break;
    default:
      FeedGamepad(event);
  }
}

/// One that lies on the table takes nothing from the one that is held.
static Vec2 FurthestPush(std::span<SDL_GameController* const> pads) {
  Vec2 furthest{};
  for (SDL_GameController* pad : pads) {
    const Vec2 push = Vec2(SDL_GameControllerGetAxis(pad, SDL_CONTROLLER_AXIS_LEFTX),
                           -SDL_GameControllerGetAxis(pad, SDL_CONTROLLER_AXIS_LEFTY)) /
                      32767.f;
    if (glm::length(push) > glm::length(furthest)) furthest = push;
  }
  return furthest;
}

void Input::FeedGamepad(const SDL_Event& event) {
  switch (event.type) {
    case SDL_CONTROLLERDEVICEADDED:
      if (SDL_GameController* pad = SDL_GameControllerOpen(event.cdevice.which)) {
        pads_.push_back(pad);
        lastUsed_ = Device::Gamepad;  // it was plugged in to be used
      }
      break;
    case SDL_CONTROLLERDEVICEREMOVED:
      if (SDL_GameController* pad = SDL_GameControllerFromInstanceID(event.cdevice.which)) {
        std::erase(pads_, pad);
        SDL_GameControllerClose(pad);
        FeedStick(padStick_ = FurthestPush(pads_));
      }
      break;
    case SDL_CONTROLLERAXISMOTION:
      if (const Vec2 push = FurthestPush(pads_); push != padStick_) FeedStick(padStick_ = push);
      break;
    case SDL_CONTROLLERBUTTONDOWN:
    case SDL_CONTROLLERBUTTONUP:
      FeedPadButton(event.cbutton.button, event.type == SDL_CONTROLLERBUTTONDOWN);
      break;
    default:
      break;
  }
}

}  // namespace engine
