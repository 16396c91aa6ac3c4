#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>

namespace ecs {

/// A wrong call: misuse or a limit that was reached.
struct InvalidOperation : std::logic_error {
  using std::logic_error::logic_error;
};

/// A wrong argument; `Parameter` names it when the text does not.
struct ArgumentError : std::invalid_argument {
  explicit ArgumentError(const std::string& text, std::string_view parameter = {})
      : std::invalid_argument(text), Parameter(parameter) {}
  std::string_view Parameter;
};

/// Two entities of a map have the same key.
struct DuplicateKey : ArgumentError {
  using ArgumentError::ArgumentError;
};

/// Nothing is stored under the key.
struct KeyNotFound : std::out_of_range {
  using std::out_of_range::out_of_range;
};

enum class LogKind : uint8_t { Normal, Error, Always, AlwaysError };

/// Writes a line of a system, or of the heart itself when `system` is empty. `Always` passes every filter.
using LogFunction = void (*)(std::string_view system, std::string_view text, LogKind kind);
void SetLog(LogFunction log);
void Log(std::string_view system, std::string_view text, LogKind kind);

[[noreturn]] void ThrowNoWorld();
[[noreturn]] void ThrowMissing(std::string_view component);
[[noreturn]] void ThrowWorldMissing(std::string_view component);
[[noreturn]] void ThrowFull(std::string_view component);
[[noreturn]] void ThrowNull();

}  // namespace ecs
