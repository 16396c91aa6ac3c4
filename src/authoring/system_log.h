#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "ecs/errors.h"

namespace treadline {

/// Lets the lines of those systems through that a developer has asked to hear. The choice outlives the program.
class SystemLogger {
 public:
  static constexpr std::string_view Key = "EcsSystemLogger";  // in the preferences: names with ; between them

  /// From now on systems write to the game's log.
  static void Connect();
  static bool IsAllowed(std::string_view system);
  static void SetState(std::string_view system, bool isAllowed);

 private:
  static void Write(std::string_view system, std::string_view text, ecs::LogKind kind);
};

struct AvailableSystemsUtility {
  /// The systems whose lines can be asked for, by the alphabet: those that are known and those that run.
  static std::vector<std::string_view> SystemNames(std::span<const std::string_view> running);
};

}  // namespace treadline
