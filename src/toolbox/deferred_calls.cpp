#include "toolbox/deferred_calls.h"

#include <SDL_scancode.h>

#include <algorithm>
#include <stdexcept>

#include "engine/input.h"

namespace toolbox {

double DeferredCallHandler::Queue::Now() const {
  const Time& now = Engine::Current().Now();
  return unscaled ? now.unscaledTime : now.gameTime;
}

/// Calls `action` after the delay, in seconds. Without a delay, calls it at once or, if `Invoke` itself is used in a
/// deferred call, in the next frame.
void DeferredCallHandler::Invoke(std::function<void()> action, float delay, std::string name, bool unscaled) {
  DeferredCallHandler* handler = Instance();
  if (!handler) return;
  Queue& queue = unscaled ? handler->unscaled_ : handler->scaled_;
  const double dueTime = queue.Now() + std::max(delay, 0.0f);
  const bool isInDeferredCall = handler->isCalling_;
  // A function that defers itself again without a delay must not run endlessly in this frame.
  const int64_t frame = Engine::Current().Now().frame, firstFrame = isInDeferredCall ? frame + 1 : frame;
  queue.calls.emplace(dueTime, Call{std::move(name), std::move(action), firstFrame});
  if (!isInDeferredCall) handler->InvokeDueCalls(queue);  // calls `action` now if it has no delay
}

void DeferredCallHandler::CancelMethodInvoke(std::string_view name) {
  DeferredCallHandler* handler = name.empty() ? nullptr : Instance();
  if (!handler) return;
  for (Queue* queue : {&handler->unscaled_, &handler->scaled_})
    std::erase_if(queue->calls, [&](const auto& due) { return due.second.name == name; });
}

/// Seconds until the next call with this name; 0 if there is none.
float DeferredCallHandler::GetMethodDelta(std::string_view name, bool unscaled) {
  DeferredCallHandler* handler = Instance();
  if (!handler) return 0;
  const Queue& queue = unscaled ? handler->unscaled_ : handler->scaled_;
  const auto next = std::ranges::find_if(queue.calls, [&](const auto& due) { return due.second.name == name; });
  return next == queue.calls.end() ? 0 : static_cast<float>(next->first - queue.Now());
}

void DeferredCallHandler::ThrowException(std::string text) {
  Invoke([text = std::move(text)] { throw std::runtime_error(text); }, 1, {}, true);
}

void DeferredCallHandler::OnFrame() {
  InvokeDueCalls(unscaled_);
  InvokeDueCalls(scaled_);
}

/// Calls the functions whose time has come, the earliest first.
void DeferredCallHandler::InvokeDueCalls(Queue& queue) {
  const auto isDue = [&, frame = Engine::Current().Now().frame](const auto& timeAndCall) {
    const auto& [dueTime, call] = timeAndCall;
    const bool mustWait = call.firstFrame > frame;  // for the next frame: another call of this frame has deferred it
    return dueTime <= queue.Now() && !mustWait;
  };
  isCalling_ = true;
  for (;;) {
    const auto due = std::ranges::find_if(queue.calls, isDue);  // each call may add or cancel others
    if (due == queue.calls.end()) break;
    const Call call = std::move(queue.calls.extract(due).mapped());  // removes the call from the queue
    try {
      call.action();
    } catch (...) {
      Engine::LogFailure(*this, call.name.empty() ? "a deferred call" : call.name);
    }
  }
  isCalling_ = false;
}

FrameWait DeferredCallHandler::WaitForSeconds(float seconds, bool ignoreTimeScale, CancelToken token) {
  const auto time = std::chrono::milliseconds(static_cast<int64_t>(seconds * 1000));
  return Delay(time, ignoreTimeScale ? Clock::Unscaled : Clock::Game, std::move(token));
}

FrameWait DeferredCallHandler::WaitForSecondsOrClick(float seconds, bool ignoreTimeScale,
                                                     std::function<bool()> isClicked, CancelToken token) {
  const Time& time = Engine::Current().Now();
  const double& now = ignoreTimeScale ? time.unscaledTime : time.gameTime;
  return Until([&now, end = now + seconds, isClicked = std::move(isClicked)] { return now >= end || isClicked(); },
               std::move(token));
}

FrameWait DeferredCallHandler::WaitForClick(CancelToken token) { return Until(IsClicked, std::move(token)); }

Task<> DeferredCallHandler::WaitForAction(std::function<bool()> isWaiting, std::function<void()> atEnd,
                                          CancelToken token) {
  const auto hasHappened = [&isWaiting] { return !isWaiting(); };
  const bool isOver = co_await Until(hasHappened, std::move(token));
  if (isOver && atEnd) atEnd();
}

bool DeferredCallHandler::IsClicked() {
  const Input& input = Engine::Current().Get<Input>();
  return input.PressedNow(SDL_SCANCODE_RETURN) ||
         std::ranges::any_of(input.Touches(), [](const Touch& touch) { return touch.phase == Phase::Began; });
}

}  // namespace toolbox
