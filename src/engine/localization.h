#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>

#include "engine/scene.h"

namespace engine {

struct TextKey {
  std::array<uint8_t, 16> table{};
  int64_t entry = 0;
};
struct Locale {
  std::string code, nativeName;
  char decimalPoint = '.';
};
class LocalizedText {
 public:
  LocalizedText() = default;
  explicit LocalizedText(TextKey);
  LocalizedText& With(std::string name, std::variant<int64_t, double, std::string>);
  std::string Text() const;
};
class LocalizedLabel : public Component {
 public:
  void Bind(LocalizedText);
  Signal<const std::string&> updated;
};  // writes the Label or WorldText beside it
class Localization {
 public:
  Task<> Ready();
  std::span<const Locale> Locales() const;
  const Locale* Selected() const;
  void Select(std::string_view code);
  Signal<const Locale&> changed;
  std::string Text(TextKey, const Locale* = nullptr) const;
  std::optional<TextKey> FindKey(std::string_view name) const;
  std::string Number(double, int maxDecimals, const Locale* = nullptr) const;
};

}  // namespace engine
