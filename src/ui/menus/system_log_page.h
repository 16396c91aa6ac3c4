#pragma once

#include <string_view>
#include <vector>

#include "ui/kit/popup.h"

namespace treadline {

/// A row of the list: whether the lines of this system are written.
class LogContentEntryGUI final : public Component {
 public:
  Ref<Toggle> Switch;
  std::string_view SystemName;
};

/// Lets a developer choose the systems whose lines appear in the log, now and in later runs.
class LogContentGUI final : public PopupGUI {
 public:
  static LogContentGUI& Build(Object& canvas, std::vector<std::string_view> systems);
  /// Shows the systems whose names contain all these words, however they are written.
  void OnFilterChanged(std::string_view words);
  void OnFrame() override;

 private:
  void Fill();
  std::vector<std::string_view> systems_;  // until the first look
  Ref<Object> list_;
  std::vector<Ref<LogContentEntryGUI>> entries_;
};

}  // namespace treadline
