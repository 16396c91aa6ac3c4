#pragma once

#include <functional>

#include "engine/animation.h"
#include "engine/task.h"
#include "toolbox/forward.h"

namespace toolbox {

/// Calls that are made again and again while a task waits for them. They end with their token.
struct EnumeratorExtension {
  using Action = std::function<void()>;
  /// Whenever more than `delay` seconds have passed. Never for a delay of 0.
  static Task<> Repeat(float delay, Clock clock, Action action, CancelToken token = {});
  /// Faster each time, from `startDelay` down to `endDelay`; ends when there is no delay left.
  static Task<> PeriodicAccelerating(float startDelay, float endDelay, float decrease, Action action,
                                     CancelToken token = {});
  /// At once without a delay.
  static Task<> DelayedAction(float delay, Clock clock, Action action, CancelToken token = {});
  /// The share of the time that has passed, from 0 to exactly 1, and then the end.
  static Task<> PeriodicAction(float duration, Clock clock, std::function<void(float)> action, Action atEnd = {},
                               CancelToken token = {});
  /// `co_await` it to go on when this frame has been drawn, with what can be seen.
  static FrameWait EndOfFrameWait(CancelToken token = {}) { return EndOfFrame(std::move(token)); }
};

struct AnimationExtension {
  /// At least one frame.
  static Task<> Wait(Ref<ClipPlayer> player, CancelToken token = {});
  /// Lets what plays come to its end, then plays this clip to its own.
  static Task<> WhilePlaying(Ref<ClipPlayer> player, std::string clip, CancelToken token = {});
};

}  // namespace toolbox
