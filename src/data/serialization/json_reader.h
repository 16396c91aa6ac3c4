#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace treadline {

/// Walks through a JSON text. The first thing that does not fit ends it: from then on it reads nothing more, and
/// `Error` tells what was wrong and where.
class JsonReader {
 public:
  /// Keeps a view of the text. A byte-order mark at its start is passed over.
  explicit JsonReader(std::string_view text);

  bool HasFailed() const { return !error_.empty(); }
  const std::string& Error() const { return error_; }
  /// No byte is left, not even white space.
  bool IsAtEnd() const { return at_ == text_.size(); }

  /// The first character of the next token; 0 at the end and after an error.
  char Peek();
  bool TryTake(char token);
  void Take(char token);

  /// The name of a member as it stands between its quotes, and the colon after it.
  std::string_view TakeName();
  bool TakeBool();
  int32_t TakeInt();
  int64_t TakeLong();
  float TakeFloat();
  std::string TakeText();
  bool TryTakeNull();

  /// An object, whose members may come in any order. `read` takes the value behind a name that it knows; behind any
  /// other it takes nothing and returns false.
  template <class Read>
  void TakeMembers(Read read) {
    if (TryTakeNull()) return Fail("typecode is null, struct not supported");
    Take('{');
    if (TryTake('}')) return;
    do {
      if (!read(TakeName())) Skip();
    } while (TryTake(','));
    Take('}');
  }

  /// Passes over a value, however deep it is nested.
  void Skip();

  void Fail(std::string_view reason);
  /// "Expected `what`", and what stands there instead.
  void FailExpecting(std::string_view what);

 private:
  void SkipSpace();
  bool TakeWord(std::string_view word);
  std::string_view TakeNumber();
  std::string_view TakeQuoted();

  std::string_view text_;
  size_t at_ = 0;
  std::string error_;
};

}  // namespace treadline
