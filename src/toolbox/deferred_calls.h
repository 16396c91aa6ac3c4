#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <utility>

#include "engine/singleton.h"
#include "toolbox/forward.h"

namespace toolbox {

/// Makes calls later, by game time or by real time. They survive a change of scenes.
class DeferredCallHandler final : public ZarvSingleton<DeferredCallHandler> {
 public:
  static constexpr ZarvSingletonAttribute Attribute{.KeepAcrossSceneLoads = true};

  static void Initialize() { Instance(); }
  /// Without a delay the call is made at once, unless it comes from such a call: then in the next frame.
  static void Invoke(std::function<void()> action, float delay, std::string name = {}, bool unscaled = false);
  /// Calls without a name cannot be cancelled.
  static void CancelMethodInvoke(std::string_view name);
  /// Seconds until the next call of this name, 0 when there is none.
  static float GetMethodDelta(std::string_view name, bool unscaled = false);
  /// Fails in a second, on its own: to see that failures are told.
  static void ThrowException(std::string text);

  // What tasks wait for. True unless the wait was cancelled.
  static FrameWait WaitForSeconds(float seconds, bool ignoreTimeScale, CancelToken token = {});
  static FrameWait WaitForSecondsOrClick(float seconds, bool ignoreTimeScale, CancelToken token = {}) {
    return WaitForSecondsOrClick(seconds, ignoreTimeScale, IsClicked, std::move(token));
  }
  /// With another idea of what a click is. It is asked only while time remains.
  static FrameWait WaitForSecondsOrClick(float seconds, bool ignoreTimeScale, std::function<bool()> isClicked,
                                         CancelToken token = {});
  static FrameWait WaitForClick(CancelToken token = {});
  /// Calls once, in the first frame in which the condition no longer holds.
  static Task<> WaitForAction(std::function<bool()> isWaiting, std::function<void()> atEnd, CancelToken token = {});
  /// A finger, the left mouse button or Return went down in this frame.
  static bool IsClicked();

 private:
  struct Call {
    std::string name;
    std::function<void()> action;
    int64_t firstFrame;
  };
  struct Queue {
    bool unscaled;
    std::multimap<double, Call> calls{};  // by the moment when they are due; equal ones in the order of asking
    double Now() const;
  };
  void OnFrame() override;
  void MakeDueCalls(Queue& queue);

  Queue scaled_{false}, unscaled_{true};
  bool isCalling_ = false;
};

}  // namespace toolbox
