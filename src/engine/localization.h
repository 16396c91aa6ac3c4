#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "engine/localized_text.h"
#include "engine/scene.h"

namespace engine {

/// How a language writes numbers.
struct NumberStyle {
  std::string decimalPoint = ".", separator = ",";
  size_t highGroup = 3;     // digits between two separators; the last group always has three
  size_t fewestDigits = 4;  // shorter numbers have no separator
  std::string beforeShare, afterShare = "%";
};

struct Locale {
  std::string code, nativeName;
  NumberStyle numbers;
};

/// Keeps the Label or WorldText beside it in the player's language.
class LocalizedLabel : public Component {
 public:
  void Bind(LocalizedText);
  Signal<const std::string&> updated;

 protected:
  void JoinEngine() override;
  void LeaveEngine() override;

 private:
  void Write();
  std::optional<LocalizedText> text_;
  Signal<const Locale&>::Connection listening_;
};

/// The game's texts in every language it speaks. Each language is read at the first question for one of its texts.
class Localization {
 public:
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
  /// A whole amount with its digits in groups: 12,345.
  std::string Amount(double, const Locale* = nullptr) const;
  /// 12.5%, with just so many decimals.
  std::string Percent(double, int decimals = 0, const Locale* = nullptr) const;

 private:
  struct Tables;
  Tables& Read() const;
  const NumberStyle& StyleOf(const Locale*) const;
  mutable std::unique_ptr<Tables> tables_;
  int selected_ = -1;
};

}  // namespace engine
