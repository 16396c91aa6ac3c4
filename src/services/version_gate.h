#pragma once

#include "engine/task.h"

namespace treadline {

/// Holds players back from a version that is too old to go on with. When anything is missing or fails, the game starts.
class VersionGateController {
 public:
  static engine::Task<> EvaluateAndEnforceAsync();
};

}  // namespace treadline
