#pragma once

#include "engine/task.h"

namespace treadline {

/// Stands before the game while it is too old to go on. It shows once the update was declined.
class IUpdateRequiredScreen {
 public:
  virtual ~IUpdateRequiredScreen() = default;
  /// Ends when the player has pressed its button, or when the screen is gone.
  virtual engine::Task<> ShowAndWaitForTapAsync() = 0;
};

/// Holds players back from a version that is too old to go on with. When anything is missing or fails, the game starts.
class VersionGateController {
 public:
  static engine::Task<> EvaluateAndEnforceAsync();
};

}  // namespace treadline
