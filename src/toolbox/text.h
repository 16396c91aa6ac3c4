#pragma once

#include <fmt/core.h>

#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "toolbox/forward.h"

namespace toolbox {

/// Finds, cuts and changes texts and lists of lines. Letters are those of the Latin alphabet.
struct StringExtension {
  using Text = std::string_view;
  static constexpr Text WindowNewLine = "\r\n", UnixNewLine = "\n";
  static constexpr Text BASE64 = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/=";

  static bool StartsWithFast(Text input, Text start) { return input.starts_with(start); }
  static bool EndsWithFast(Text input, Text end) { return input.ends_with(end); }
  static bool ContainsIgnore(Text input, Text searched);
  static bool ContainsAll(Text input, bool ignoreCase, std::span<const Text> searched);
  static bool ContainsAny(Text input, bool ignoreCase, std::span<const Text> searched);
  static int Count(Text input, char letter);
  /// Words are what single spaces part.
  static int WordCount(Text input);

  static Text IfNull(Text input, Text missing) { return input.empty() ? missing : input; }
  /// The first one only.
  static std::string ReplaceFirst(Text input, Text search, Text replace);
  static std::string Remove(Text input, Text search) { return ReplaceFirst(input, search, ""); }
  /// Throws when one of the two is missing.
  static Text Between(Text input, Text left, Text right);
  /// All that stands between two marks, with the marks or without.
  static std::vector<Text> Matches(Text input, Text left, Text right, bool withMarks);
  /// Breaks lines between words.
  static std::string Wrap(Text input, size_t lineLength, Text newLine = UnixNewLine);

  /// The number in place of every "{0}"; "{0:D2}" has at least two digits. Other blanks stay.
  static std::string Format(Text format, int number);

  static std::string ToLowerFirstChar(Text input);
  static std::string ToUpperFirstChar(Text input);
  /// maxSpeed becomes MAX_SPEED.
  static std::string ToUpperSeparated(Text input, char separator);
  /// maxSpeedValue becomes max Speed Value.
  static std::string AddSpacesToColumnName(Text input);
  /// Anything becomes a name that a program may use.
  static std::string ToCodeIdentifier(Text input);

  // Lines of a file. Without `all`, only the first line that has it.
  using Lines = std::vector<std::string>;
  static void ReplaceWithLine(Lines& lines, Text searched, Text line, bool all);
  static void RemoveFromLine(Lines& lines, Text removed, bool all);
  /// Before the last line that has it; the first two lines never count.
  static void InsertBefore(Lines& lines, Text searched, Text inserted);
  static void RemoveBetween(Lines& lines, Text start, Text end);

  static std::string GetIndent(int level) { return std::string(static_cast<size_t>(level > 0 ? 4 * level : 0), ' '); }
  /// Items with something between them, "[]" for none.
  template <class List>
  static std::string ToStringFull(const List& list, Text separator = ", ") {
    if (std::size(list) == 0) return "[]";
    std::string text;
    for (const auto& item : list) text.append(fmt::format("{}", item)).append(separator);
    return text.erase(text.size() - separator.size());
  }
  static std::string GenerateBase64(Random& dice, int length);
  /// Any letters of any language, for tests of whatever has to take them.
  static std::u16string GenerateUnicode(Random& dice, int length);
  static std::span<const uint8_t> ToUTF8Bytes(Text text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
  }
  /// The same number on every machine and in every run.
  static int32_t GetStableHashCode(Text input);
};

/// Grows a text line by line, each as far in as `Indent` says.
struct StringBuilderExtension {
  std::string Text;
  int Indent = 0;

  StringBuilderExtension& IndentAppend(std::string_view value) {
    return Append(StringExtension::GetIndent(Indent), value);
  }
  StringBuilderExtension& AppendLineWindows(std::string_view value = {}) { return Append(value, "\r\n"); }
  StringBuilderExtension& AppendLineUnix(std::string_view value = {}) { return Append(value, "\n"); }
  StringBuilderExtension& IndentAppendLine(std::string_view value) { return IndentAppendLineUnix(value); }
  StringBuilderExtension& IndentAppendLineWindows(std::string_view value) {
    return IndentAppend(value).AppendLineWindows();
  }
  StringBuilderExtension& IndentAppendLineUnix(std::string_view value) { return IndentAppend(value).AppendLineUnix(); }
  // With blanks to fill: "{0} of {1}".
  template <class... A>
  StringBuilderExtension& AppendLineWindowsFormat(fmt::format_string<A...> format, A&&... values) {
    return AppendLineWindows(fmt::format(format, std::forward<A>(values)...));
  }
  template <class... A>
  StringBuilderExtension& AppendLineUnixFormat(fmt::format_string<A...> format, A&&... values) {
    return AppendLineUnix(fmt::format(format, std::forward<A>(values)...));
  }
  template <class... A>
  StringBuilderExtension& IndentAppendLineWindowsFormat(fmt::format_string<A...> format, A&&... values) {
    return IndentAppendLineWindows(fmt::format(format, std::forward<A>(values)...));
  }
  template <class... A>
  StringBuilderExtension& IndentAppendLineUnixFormat(fmt::format_string<A...> format, A&&... values) {
    return IndentAppendLineUnix(fmt::format(format, std::forward<A>(values)...));
  }

 private:
  StringBuilderExtension& Append(std::string_view first, std::string_view second) {
    Text.append(first).append(second);
    return *this;
  }
};

}  // namespace toolbox
