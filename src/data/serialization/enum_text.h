#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "core/enum_names.h"

namespace treadline {

/// The member's name; the names of all set bits; or the number, when no member has it.
std::string EnumText(const core::EnumNames& names, int32_t value);

/// Reads what `EnumText` writes, and the names that some members had in earlier versions.
std::optional<int32_t> ParseEnum(const core::EnumNames& names, std::string_view text);

}  // namespace treadline
