#pragma once

#include <coroutine>
#include <utility>

#include "components/widgets.h"

namespace treadline {

/// A step of a lesson as a coroutine: `co_await NextFrame()` suspends it for a frame, and `co_await` with another
/// routine until that is done. A step can be destroyed while it is suspended, which also destroys its local variables.
class LessonStep final : public TutorialRoutine {
 public:
  struct promise_type {
    TutorialRoutine* awaited = nullptr;  // must be done before this step continues
    auto await_transform(TutorialRoutine&& awaitedRoutine) {
      struct Awaiter {
        promise_type& step;
        TutorialRoutine& routine;
        bool await_ready() const { return !routine.Advance(); }
        void await_suspend(std::coroutine_handle<>) const { step.awaited = &routine; }
        void await_resume() const { step.awaited = nullptr; }
      };
      return Awaiter{*this, awaitedRoutine};
    }
    std::suspend_always await_transform(std::suspend_always nextFrame) const { return nextFrame; }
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
    if (!handle_ || handle_.done()) return false;
    try {
      TutorialRoutine* awaited = handle_.promise().awaited;
      if (awaited && awaited->Advance()) return true;
    } catch (...) {
      std::exchange(handle_, {}).destroy();  // a step ends with an exception in what it awaits
      throw;
    }
    handle_.resume();
    return !handle_.done();
  }

 private:
  using Handle = std::coroutine_handle<promise_type>;
  explicit LessonStep(Handle handle) : handle_(handle) {}
  Handle handle_;
};

using NextFrame = std::suspend_always;

}  // namespace treadline
