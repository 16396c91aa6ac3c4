#pragma once

#include <functional>

#include "engine/singleton.h"
#include "engine/text.h"
#include "presentation/herp_element.h"

namespace treadline {

/// A notice over everything, whatever scene is open. There is one, made for the first notice.
class NotificationGUI final : public ZarvSingleton<NotificationGUI> {
 public:
  static constexpr ZarvSingletonAttribute Attribute{.KeepAcrossSceneLoads = true, .LoadFromTemplate = true};
  Ref<Label> Text;
  Ref<HerpElement> Herp;
  Ref<Button> CloseButton;
  bool IsShown = false;

  /// What is to be done afterwards is done once.
  void Show(std::function<void()> onHidden = {});
  void Hide();
  void OnFrame() override;

 private:
  std::function<void()> onHidden_;
};

}  // namespace treadline
