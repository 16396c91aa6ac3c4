#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "components/prelude.h"
#include "engine/services.h"
#include "messages/analytics.h"

namespace treadline {

struct CloudLoadResult {
  CloudLoadStatusEnum Status = CloudLoadStatusEnum::Failed;
  std::vector<uint8_t> Data;
  std::string Error;
  bool IsUnread = false;  // the cloud has a copy, or may have one, that could not be read
};

/// The copy of the save that the player's other devices see too. Every trouble with it is an answer.
class ICloud {
 public:
  static constexpr std::string_view CloudSaveGameName = "cloudData";

  /// Signs in, once in a run; all callers get the same answer.
  static Task<bool> Init(World appWorld);
  /// An answer that comes after the limit counts for nothing.
  static Task<CloudLoadResult> LoadProgressFromCloud(World appWorld, std::string name, std::chrono::milliseconds limit);
  /// The error, or none.
  static Task<MaybeText> SaveProgressToCloud(World appWorld, SaveInfo info, std::vector<uint8_t> bytes);
};

}  // namespace treadline
