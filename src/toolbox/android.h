#pragma once

#include <string>
#include <string_view>

#include "toolbox/fast_string.h"

namespace toolbox {

struct AndroidExtensions {
  /// Without its last part: 1.4.2 of 1.4.2.318.
  static std::string GetVersionNumberFromBuildID(std::string_view id) {
    return FastString::Get().Append(id.substr(0, id.rfind('.') == id.npos ? 0 : id.rfind('.'))).ToString();
  }
};

struct AndroidRuntimeUtility {
  /// The phone's game in the frame of a computer; this one is a computer's own.
  static constexpr bool IsGooglePlayGamesOnPC = false;
};

}  // namespace toolbox
