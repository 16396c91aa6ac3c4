#include <SDL.h>

#include <algorithm>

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
  // The system counts from the upper left in its own units; we count pixels from the lower left.
  const auto toPixel = [](uint32_t windowId, Vec2 at, bool isShare) {
    SDL_Window* window = SDL_GetWindowFromID(windowId);
    int width = 1, height = 1, pixelsWide = 1, pixelsHigh = 1;
    if (window != nullptr) {
      SDL_GetWindowSize(window, &width, &height);
      SDL_GetWindowSizeInPixels(window, &pixelsWide, &pixelsHigh);
    }
    const Vec2 pixels(pixelsWide, pixelsHigh);
    const Vec2 share = isShare ? at : at / Vec2(std::max(width, 1), std::max(height, 1));
    return Vec2(share.x * pixels.x, (1 - share.y) * pixels.y);
  };
  const auto finger = [&](Phase phase) {
    const SDL_TouchFingerEvent& touch = event.tfinger;
    FeedTouch({FingerNumber(touch.fingerId, phase == Phase::Ended), toPixel(touch.windowID, {touch.x, touch.y}, true),
               phase});
  };
  const auto mouse = [&](uint32_t window, uint32_t which, int x, int y, bool down) {
    // Fingers come as fingers; their imitation of a mouse is not wanted.
    if (which != SDL_TOUCH_MOUSEID) FeedMouse(toPixel(window, Vec2(x, y), false), down);
  };
  switch (event.type) {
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
    case SDL_CONTROLLERDEVICEADDED:
      if (SDL_GameController* pad = SDL_GameControllerOpen(event.cdevice.which)) {
        pads_.push_back(pad);
        lastUsed_ = Device::Gamepad;  // who plugs it in wants to use it
      }
      break;
    case SDL_CONTROLLERDEVICEREMOVED:
      if (SDL_GameController* pad = SDL_GameControllerFromInstanceID(event.cdevice.which)) {
        std::erase(pads_, pad);
        SDL_GameControllerClose(pad);
        FeedStick(padStick_ = {});
      }
      break;
    case SDL_CONTROLLERAXISMOTION: {
      const float push = static_cast<float>(event.caxis.value) / 32767;
      if (event.caxis.axis == SDL_CONTROLLER_AXIS_LEFTX) FeedStick(padStick_ = {push, padStick_.y});
      if (event.caxis.axis == SDL_CONTROLLER_AXIS_LEFTY) FeedStick(padStick_ = {padStick_.x, -push});
      break;
    }
    case SDL_CONTROLLERBUTTONDOWN:
    case SDL_CONTROLLERBUTTONUP:
      FeedPadButton(event.cbutton.button, event.type == SDL_CONTROLLERBUTTONDOWN);
      break;
    default:
      break;
  }
}

}  // namespace engine
