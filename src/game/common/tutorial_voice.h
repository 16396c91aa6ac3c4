#pragma once

#include "components/prelude.h"

namespace treadline {

/// A spoken line. It neither begins nor ends abruptly, so that one may break off another.
class TutorialVoice {
 public:
  static constexpr float FADE_DURATION = 0.2f;
  /// A dead entity when there is no such recording.
  static Entity Play(const World& world, int audioEntityId);
  /// The voice is forgotten; one that has ended by itself is ignored.
  static void Stop(Entity& voice);
};

}  // namespace treadline
