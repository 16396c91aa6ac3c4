#pragma once

#include "engine/text.h"
#include "ui/kit/popup.h"

namespace treadline {

struct Medal;

/// Hands over a medal for the first victory in a level.
class MedalGUI final : public PopupGUI {
 public:
  Ref<Image> MedalImage;
  Ref<Label> LevelCompletedText, ReceivedText;
  void OnUniverseInitializationCompleted(Universe& universe) override;
  void Show(const Medal& medal);
};

}  // namespace treadline
