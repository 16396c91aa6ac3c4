#include "data/serialization/enum_text.h"

#include "core/parse.h"

namespace treadline {
namespace {

struct Renamed {
  std::string_view Before, Now;
};
constexpr Renamed renamed[] = {{"Brindlewing", "Spitfire"}, {"PKW_7_VELKOR", "PKW_7_KESTROW"}};

std::optional<int32_t> ParseMember(const core::EnumNames& names, std::string_view text) {
  for (const Renamed& old : renamed)
    if (text == old.Before) text = old.Now;
  if (const std::optional<int32_t> member = names.NumberOf(text)) return member;
  return core::ParseNumber<int32_t>(text);
}

}  // namespace

/// The name of the value; for combined flags, the names of all of them; without a name, the number.
std::string EnumText(const core::EnumNames& names, int32_t value) {
  if (const std::string_view name = names.NameOf(value); !name.empty()) return std::string(name);
  if (!names.areFlags) return std::to_string(value);
  std::string flags;
  int32_t unnamedBits = value;
  names.Any([&](std::string_view name, int32_t flag) {
    const bool isSet = flag > 0 && (unnamedBits & flag) == flag;
    if (isSet) {
      flags += (flags.empty() ? "" : ", ") + std::string(name);
      unnamedBits &= ~flag;
    }
    return false;  // continues with the next flag
  });
  return unnamedBits == 0 && !flags.empty() ? flags : std::to_string(value);
}

/// Reads what `EnumText` writes, and the names that some values had in earlier versions.
std::optional<int32_t> ParseEnum(const core::EnumNames& names, std::string_view text) {
  int32_t value = 0;
  while (true) {
    const size_t comma = text.find(',');
    const std::optional<int32_t> member = ParseMember(names, core::Trimmed(text.substr(0, comma)));
    if (!member) return std::nullopt;
    value |= *member;
    if (comma == text.npos) return value;
    text.remove_prefix(comma + 1);
  }
}

}  // namespace treadline
