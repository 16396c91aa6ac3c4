#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "engine/scene.h"

namespace engine {

/// Names one text of the game, whatever the language.
struct TextKey {
  std::array<uint8_t, 16> table{};
  int64_t entry = 0;
  friend bool operator==(const TextKey&, const TextKey&) = default;
};

struct Locale {
  std::string code, nativeName;
  char decimalPoint = '.';
};

/// A text with its blanks filled in: "{0}" by the variable "0", "{coins}" by "coins".
class LocalizedText {
 public:
  using Value = std::variant<int64_t, double, std::string>;
  LocalizedText() = default;
  explicit LocalizedText(TextKey key) : key_(key) {}
  LocalizedText& With(std::string name, Value);
  std::string Text() const;

 private:
  TextKey key_;
  std::vector<std::pair<std::string, std::string>> values_;
};

/// Keeps the Label or WorldText beside it in the player's language.
class LocalizedLabel : public Component {
 public:
  void Bind(LocalizedText);
  Signal<const std::string&> updated;

 protected:
  void JoinRoom() override;
  void LeaveRoom() override;

 private:
  void Write();
  std::optional<LocalizedText> text_;
  Signal<const Locale&>::Connection listening_;
};

/// The game's texts in every language it speaks. They are read when somebody first asks.
class Localization {
 public:
  /// The table that all keys of the game belong to.
  static constexpr std::array<uint8_t, 16> GameTable{0x4c, 0xce, 0x8a, 0x7d, 0xf2, 0x6f, 0x6f, 0x64,
                                                     0xab, 0xa0, 0xf4, 0xbd, 0xe0, 0x1d, 0x96, 0xfa};
  Localization();
  ~Localization();
  Task<> Ready();
  std::span<const Locale> Locales() const;
  /// None until the game selects one; texts are English until then.
  const Locale* Selected() const;
  void Select(std::string_view code);
  /// Told inside Select, also when the language stays the same.
  Signal<const Locale&> changed;

  /// As it was written, with its blanks. Missing in a language: English; missing there: the name of the key.
  std::string Text(TextKey, const Locale* = nullptr) const;
  std::optional<TextKey> FindKey(std::string_view name) const;
  /// With the decimal point of the language and no more decimals than needed.
  std::string Number(double, int maxDecimals, const Locale* = nullptr) const;

 private:
  struct Tables;
  const Tables& Read() const;
  mutable std::unique_ptr<Tables> tables_;
  int selected_ = -1;
};

}  // namespace engine
