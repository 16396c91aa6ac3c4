#pragma once

#include <functional>

#include "engine/singleton.h"
#include "engine/text.h"
#include "ui/kit/popup.h"

namespace treadline {

/// A notice over everything, whatever scene is open. There is one, made for the first notice.
class NotificationGUI final : public ZarvSingleton<NotificationGUI, PopupGUI> {
 public:
  static constexpr ZarvSingletonAttribute Attribute{.KeepAcrossSceneLoads = true, .LoadFromTemplate = true};
  Ref<Label> Text, NameText;  // filled by the notice that it shows; without a name there is no plate for it
  static void Build(Object& root);

  /// What is to be done afterwards is done once.
  void Show(std::function<void()> onHidden = {});
  void OnCloseButton() override;

 private:
  std::function<void()> onHidden_;
};

}  // namespace treadline
