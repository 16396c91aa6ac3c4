#include "engine/input.h"

#include <SDL.h>

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "engine/files.h"

namespace engine {

namespace {

constexpr float DeadZone = .12f;
constexpr int64_t NoFinger = -1;

/// Nothing within the dead zone, and from there smoothly up to the full push.
Vec2 WithoutDeadZone(Vec2 push) {
  const float length = std::hypot(push.x, push.y);
  if (!(length > DeadZone)) return {};
  return push * (std::min(1.f, (length - DeadZone) / (1 - DeadZone)) / length);
}

}  // namespace

bool Input::BackPressed() const { return PressedNow(SDL_SCANCODE_ESCAPE) || PressedNow(SDL_SCANCODE_AC_BACK); }

std::optional<Vec2> Input::HoveringMouse() const {
  return mouseHovers_ && !mouseDown_ ? std::optional(pointer_) : std::nullopt;
}

void Input::FeedTouch(Touch touch) { fed_.push_back({Kind::Finger, touch.id, false, touch.pixel, touch.phase}); }
void Input::FeedKey(Key key, bool down) { fed_.push_back({Kind::Press, key, down}); }
void Input::FeedMouse(Vec2 pixel, bool down) { fed_.push_back({Kind::Mouse, 0, down, pixel}); }
void Input::FeedWheel(Vec2 notches) { fed_.push_back({Kind::Wheel, 0, false, notches}); }
void Input::FeedStick(Vec2 push) { fed_.push_back({Kind::Stick, 0, false, push}); }
void Input::FeedPadButton(int button, bool down) { fed_.push_back({Kind::PadButton, button, down}); }
void Input::FeedText(std::string_view text) {
  for (const char letter : text) fed_.push_back({.kind = Kind::Text, .letter = letter});
}
void Input::LetGo() { fed_.push_back({Kind::LetGo}); }

void Input::ReadEvents() {
  BeginFrame();
  TakeScript();
  UpdateActions();  // maps may have been switched on or off
  applied_.swap(fed_);
  for (const Event& event : applied_) {
    Apply(event);
    UpdateActions();
  }
  applied_.clear();
}

void Input::BeginFrame() {
  pressedNow_.reset();
  typed_.clear();
  wheel_ = {};
  size_t kept = 0;
  for (size_t i = 0; i < touches_.size(); ++i) {
    const Touch touch = touches_[i];
    if (FindTouch(touch.id) == &touches_[i]) touches_[kept++] = {touch.id, touch.pixel, Phase::Held};
  }
  touches_.resize(kept);
  for (const auto& map : maps_) {
    for (const auto& action : map->actions_) action->pressedNow_ = action->releasedNow_ = false;
  }
}

void Input::Apply(const Event& event) {
  switch (event.kind) {
    case Kind::Finger:
      mouseHovers_ = false;
      ApplyTouch(event.code, event.value, event.phase);
      break;
    case Kind::Press:
      if (!IsKey(event.code)) break;
      if (event.down && !held_[event.code]) pressedNow_[event.code] = true;
      held_[event.code] = event.down;
      break;
    case Kind::Mouse:
      pointer_ = event.value;
      mouseHovers_ = true;
      if (mouseWaits_ && event.down) break;  // still the press that was let go
      mouseWaits_ = false;
      if (event.down || mouseDown_) {
        ApplyTouch(0, event.value, !event.down ? Phase::Ended : mouseDown_ ? Phase::Held : Phase::Began);
      }
      mouseDown_ = event.down;
      break;
    case Kind::Wheel:
      wheel_ += event.value;
      break;
    case Kind::Stick:
      stick_ = WithoutDeadZone(event.value);
      break;
    case Kind::PadButton:
      padButtons_ = event.down ? padButtons_ | (1u << event.code) : padButtons_ & ~(1u << event.code);
      break;
    case Kind::Text:
      typed_ += event.letter;
      break;
    case Kind::LetGo:
      ApplyLetGo();
      break;
  }
}

const Touch* Input::FindTouch(int id) const {
  const auto last =
      std::find_if(touches_.rbegin(), touches_.rend(), [&](const Touch& touch) { return touch.id == id; });
  return last == touches_.rend() || last->phase == Phase::Ended ? nullptr : &*last;
}

void Input::ApplyTouch(int id, Vec2 pixel, Phase phase, bool cancelled) {
  if (!std::isfinite(pixel.x) || !std::isfinite(pixel.y)) return;
  pointer_ = pixel;
  auto* touch = const_cast<Touch*>(FindTouch(id));
  if (touch == nullptr) {
    if (phase == Phase::Began) touches_.push_back({id, pixel, Phase::Began});
  } else if (phase != Phase::Ended) {
    touch->pixel = pixel;
  } else if (touch->phase == Phase::Began) {
    touches_.push_back({id, pixel, Phase::Ended, cancelled});
  } else {
    *touch = {id, pixel, Phase::Ended, cancelled};
  }
}

void Input::ApplyLetGo() {
  held_.reset();
  padButtons_ = 0;
  stick_ = padStick_ = {};
  mouseWaits_ = mouseDown_;
  mouseDown_ = false;
  std::fill(fingers_.begin(), fingers_.end(), NoFinger);
  for (size_t i = 0, count = touches_.size(); i < count; ++i) {
    const Touch touch = touches_[i];
    if (FindTouch(touch.id) != nullptr) ApplyTouch(touch.id, touch.pixel, Phase::Ended, true);
  }
}

// ---- the window system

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
      if (SDL_GameController* pad = SDL_GameControllerOpen(event.cdevice.which)) pads_.push_back(pad);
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
