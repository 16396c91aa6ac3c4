#pragma once

#include "components/widgets.h"
#include "engine/engine.h"
#include "engine/localization.h"
#include "engine/text.h"
#include "ui/kit/popup.h"

namespace treadline {

/// Asks whether a lost tank should go on: for a video, for gold, or not at all. The game stands still meanwhile.
class ReviveForAdGUI final : public PopupGUI, public IReviveForAdGUI {
 public:
  Ref<Label> CountdownText, PremiumPriceText;
  Ref<LocalizedLabel> QuestionText;
  Ref<Button> VideoButton, PremiumButton, NoButton;

  static void Build(Object& canvas);
  void Created() override;
  void OnUniverseInitializationCompleted(Universe& universe) override;
  void Show(int premiumPrice) override;
  void Hide() override;
  void SetCountdown(int seconds) override;
  bool IsVisible() const override { return isVisible_; }
  /// A tap beside the popup answers nothing; time does.
  void OnCloseButton() override {}

 private:
  void Ask();

  PauseHold pause_;
  int countdownSeconds_ = -1;
  bool isVisible_ = false;
};

}  // namespace treadline
