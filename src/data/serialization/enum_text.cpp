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
    return false;  // `Any` ends when a call returns true, but all flags are wanted
  });
  return unnamedBits == 0 && !flags.empty() ? flags : std::to_string(value);
}

/// Reads the text of an enum value: a name, a number, or several flags that are separated by commas. Also knows the
/// names that some values had in earlier versions. Returns nothing if a name is unknown.
std::optional<int32_t> ParseEnum(const core::EnumNames& names, std::string_view text) {
  int32_t value = 0;
  while (true) {
    const size_t comma = text.find(',');
    const std::string_view name = core::Trimmed(text.substr(0, comma));  // without a comma, all that remains
    const std::optional<int32_t> flag = ParseMember(names, name);
    if (!flag) return std::nullopt;
    value |= *flag;
    if (comma == text.npos) return value;
    text.remove_prefix(comma + 1);
  }
}

}  // namespace treadline
