#pragma once

#include <coroutine>
#include <utility>

#include "components/widgets.h"

namespace treadline {

/// A step of a lesson as a coroutine: `co_await NextFrame()` suspends it for a frame. A step can be destroyed while it
/// is suspended, which also destroys its local variables.
class LessonStep final : public TutorialRoutine {
 public:
  struct promise_type {
    LessonStep get_return_object() { return LessonStep(Handle::from_promise(*this)); }
    std::suspend_always initial_suspend() const noexcept { return {}; }
    std::suspend_always final_suspend() const noexcept { return {}; }
    void return_void() const {}
    void unhandled_exception() const { throw; }
  };
  LessonStep(LessonStep&& other) noexcept : handle_(std::exchange(other.handle_, {})) {}
  ~LessonStep() override {
    if (handle_) handle_.destroy();
  }
  bool Advance() override {
    if (!handle_.done()) handle_.resume();
    return !handle_.done();
  }

 private:
  using Handle = std::coroutine_handle<promise_type>;
  explicit LessonStep(Handle handle) : handle_(handle) {}
  Handle handle_;
};

using NextFrame = std::suspend_always;

}  // namespace treadline
