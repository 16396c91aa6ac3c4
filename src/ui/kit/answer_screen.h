#pragma once

#include <functional>
#include <optional>
#include <string_view>

#include "components/prelude.h"
#include "engine/scene.h"
#include "engine/task.h"
#include "ui/kit/plate_button.h"

namespace treadline {

/// A screen over everything else, whatever scene is open, until one of its buttons is pressed.
class AnswerScreen final : public Component {
 public:
  using Build = std::function<void(Object& canvas, AnswerScreen& screen)>;
  /// None when the player went back without an answer.
  static Task<std::optional<int>> Ask(std::string_view name, Build build);
  /// Keys and sticks begin at the first one.
  void AddAnswer(PlateButton& button, int answer);
  void OnFrame() override;
  static bool IsAnyOpen();

 private:
  Ref<PlateButton> first_;
  std::optional<int> answer_;
  bool isOver_ = false;
};

}  // namespace treadline
