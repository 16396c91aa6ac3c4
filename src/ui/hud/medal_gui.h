#pragma once

#include "engine/text.h"
#include "ui/kit/popup.h"

namespace treadline {

struct Medal;

/// Hands over a medal for the first victory in a level, once nothing else is told.
class MedalGUI final : public PopupGUI {
 public:
  Ref<Image> MedalImage;
  Ref<Label> LevelCompletedText, ReceivedText;
  void OnUniverseInitializationCompleted(Universe& universe) override;
  void OnFrame() override;
  void Show(const Medal& medal);

 private:
  float untilOpen_ = 0;  // seconds without another popup; 0 while there is no medal
};

}  // namespace treadline
