#pragma once

#include <optional>
#include <string_view>

#include "engine/localized_text.h"

namespace treadline {

/// The texts of the game by name: LocalizedText(LocalizationKeys::level).With("0", 7).Text()
namespace LocalizationKeys {

#define TEXT_KEY(Name, Entry) inline constexpr engine::TextKey Name{engine::TextKey::GameTable, Entry};
#include "components/text_keys.inc"
#undef TEXT_KEY

}  // namespace LocalizationKeys

/// For names that stand in tables: "shop_item_free_fuel".
std::optional<engine::TextKey> FindTextKey(std::string_view name);

}  // namespace treadline
