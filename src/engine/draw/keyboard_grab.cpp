#include "engine/draw/keyboard_grab.h"

#include "engine/files.h"

// Below our own headers: it brings those of the X window system, which give a meaning to everyday words.
#include <SDL.h>
#include <SDL_syswm.h>

namespace engine {

void KeyboardGrab::Follow([[maybe_unused]] const SDL_Event& event) {
#ifdef SDL_VIDEO_DRIVER_X11
  if (event.type != SDL_SYSWMEVENT || event.syswm.msg->subsystem != SDL_SYSWM_X11) return;
  const XEvent& told = event.syswm.msg->msg.x11.event;
  if (told.type == FocusIn) begin_ = Never;
  if (told.type == FocusOut) begin_ = told.xfocus.mode == NotifyGrab ? WallClock::Steady() : Never;
#endif
}

bool KeyboardGrab::Lasts() const {
  constexpr double Moment = 1;
  return WallClock::Steady() - begin_ > Moment;
}

}  // namespace engine
