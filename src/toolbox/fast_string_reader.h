#pragma once

#include <string>
#include <string_view>

namespace toolbox {

/// Reads values out of plain JSON from front to back, without building a tree. Text that ends too early gives empty
/// values.
class FastStringReader {
 public:
  explicit FastStringReader(std::string text) : text_(std::move(text)) {}

  /// The next character that is no blank. False at the end.
  bool Read(char& c);
  /// Throws at the end.
  char ReadNext();
  /// Goes on behind the next such character, or to the end.
  void FindNext(char searched);
  void GoToNextValue() { FindNext(':'); }
  void GoToArrayStart() { FindNext('['); }
  bool ArrayHasNextElement();
  void SkipChar() { ++at_; }

  /// What stands between the next two quotes, as it stands there.
  std::string ReadKey();
  void ReadNextValue(std::string& value) { value = ReadKey(); }
  void ReadNextValue(bool& value);
  void ReadNextValue(int& value);
  void ReadNextValue(float& value);

 private:
  std::string_view ReadNumber();
  std::string text_;
  size_t at_ = 0;
};

}  // namespace toolbox
