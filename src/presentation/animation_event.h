#pragma once

#include <functional>
#include <string>

#include "engine/scene.h"

namespace treadline {

using namespace engine;

/// Does something when a motion says its word: `clip.Event(0.7f, AnimationEventTrigger::Say("flag"))`.
class AnimationEventTrigger final : public Component {
 public:
  explicit AnimationEventTrigger(std::string eventTag) : EventTag(std::move(eventTag)) {}
  const std::string EventTag;
  Signal<> OnAnimationEventReceived;
  void OnAnimationEvent(std::string_view eventTag) {
    if (eventTag == EventTag) OnAnimationEventReceived();
  }
  /// To all on the animated object and below it.
  static std::function<void(Object&)> Say(std::string eventTag) {
    return [eventTag = std::move(eventTag)](Object& root) {
      for (AnimationEventTrigger* trigger : root.FindAllBelow<AnimationEventTrigger>())
        trigger->OnAnimationEvent(eventTag);
    };
  }
};

}  // namespace treadline
