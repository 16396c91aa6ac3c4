#pragma once

#include <chrono>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

#include "toolbox/number_text.h"

namespace toolbox {

/// Puts a text for the screen together, piece by piece.
class FastString {
 public:
  static constexpr int64_t TicksPerSecond = 10'000'000;

  /// The one that all places share, emptied. Read it before anything else asks for it.
  static FastString& Get() {
    static FastString shared;
    return shared.Clear();
  }

  FastString& Append(char letter) { return text_ += letter, *this; }
  FastString& Append(std::string_view text) { return text_ += text, *this; }
  FastString& Append(const char* text) { return text_ += text, *this; }
  FastString& Append(int number) { return Append(IntExtension::ToStringFast(number)); }
  FastString& Append(bool value) { return Append(value ? "true" : "false"); }
  FastString& Append(double number, int maxDecimals = 3) {
    return Append(FloatExtension::ToStringFast(number, maxDecimals));
  }
  FastString& AppendLine(std::string_view text) { return Append(text).Append('\n'); }
  FastString& AppendNull() { return Append("null"); }
  /// In quotes, as JSON writes it.
  FastString& AppendStringEscaped(std::string_view text);
  FastString& AppendJsonKey(std::string_view key, bool firstCharacterToLower);

  // Clock texts. Time that has run out is 0; the first number grows as long as it must.
  FastString& AppendSecondAsTime(int64_t totalSeconds);
  FastString& AppendTickAsTime(int64_t ticks) { return AppendSecondAsTime(ticks / TicksPerSecond); }
  FastString& AppendTickAsTimeHH_MM_SS(int64_t ticks);
  /// The time of day in a span; whole days don't count.
  FastString& AppendTickAsTimeHH_MM_SS(std::chrono::seconds span) {
    return AppendTickAsTimeHH_MM_SS(span % std::chrono::days(1) / std::chrono::seconds(1) * TicksPerSecond);
  }

  /// So many signs by chance, from the digits on.
  FastString& Random(core::Random& dice, int length) {
    for (; length > 0; --length) Append(static_cast<char>('0' + dice.Index(0, 20)));
    return *this;
  }

  /// Fills every "{0}" for index 0.
  FastString& ReplaceFormat(int index, std::string_view text);
  FastString& ReplaceFormat(int index, int number) { return ReplaceFormat(index, IntExtension::ToStringFast(number)); }

  FastString& Clear() { return text_.clear(), *this; }
  size_t Length() const { return text_.size(); }
  const std::string& ToString() const { return text_; }

  /// What stands in a blank.
  struct Value {
    std::string text;
    Value(std::string_view words) : text(words) {}
    Value(const char* words) : text(words) {}
    Value(int number) : text(IntExtension::ToStringFast(number)) {}
  };
  /// Fills "{0}", "{1}" and so on. Blanks within the values stay.
  static std::string Format(std::string_view input, std::initializer_list<Value> values);

 private:
  std::string text_;
};

}  // namespace toolbox
