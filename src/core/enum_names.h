#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>

namespace core {

/// The names that the members of an enumeration have in files and logs.
struct EnumNames {
  std::string_view list;       // "Low, Medium, High"
  int32_t (*valueAt)(size_t);  // their numbers, in the same order
  bool isSet = false;          // members are bits that can stand together

  /// Calls visit(name, number) for each member until it returns true.
  template <class Visit>
  constexpr bool Any(Visit visit) const {
    std::string_view rest = list;
    for (size_t i = 0; !rest.empty(); ++i) {
      const std::string_view name = rest.substr(0, rest.find(','));
      if (visit(name, valueAt(i))) return true;
      rest.remove_prefix(rest.size() == name.size() ? name.size() : name.size() + 2);
    }
    return false;
  }

  /// Empty when no member has this number.
  constexpr std::string_view NameOf(int32_t number) const {
    std::string_view found;
    Any([&](std::string_view name, int32_t value) {
      if (value == number) found = name;
      return value == number;
    });
    return found;
  }
  constexpr std::optional<int32_t> NumberOf(std::string_view wanted) const {
    std::optional<int32_t> found;
    Any([&](std::string_view name, int32_t value) {
      if (name == wanted) found = value;
      return name == wanted;
    });
    return found;
  }
};

}  // namespace core

/// Below an enumeration: tells its members' names. NamesOf(BulletTypeEnum()).NameOf(2) is "Smoke".
#define ENUM_NAMES(Type, ...) ENUM_NAMES_OF(Type, false, __VA_ARGS__)
/// The same for an enumeration of bits that can stand together.
#define BIT_NAMES(Type, ...) ENUM_NAMES_OF(Type, true, __VA_ARGS__)

#define ENUM_NAMES_OF(Type, IsSet, ...)         \
  constexpr core::EnumNames NamesOf(Type) {     \
    using enum Type;                            \
    constexpr auto valueAt = [](size_t at) {    \
      constexpr Type members[] = {__VA_ARGS__}; \
      return static_cast<int32_t>(members[at]); \
    };                                          \
    return {#__VA_ARGS__, valueAt, IsSet};      \
  }
