#pragma once

#include "authoring/entity_initializer.h"
#include "components/widgets.h"
#include "engine/engine.h"
#include "engine/text.h"
#include "presentation/screen_fade.h"

namespace treadline {

/// Asks whether a lost tank should go on: for a video, for gold, or not at all. The game stands still meanwhile.
class ReviveForAdGUI final : public Component, public IReviveForAdGUI, public IUniverseInitializationCompletedListener {
 public:
  Ref<Label> CountdownText, PremiumPriceText;
  Ref<Button> VideoButton, PremiumButton, NoButton;

  void Created() override;
  void OnUniverseInitializationCompleted(Universe& universe) override;
  void Show(int premiumPrice) override;
  void Hide() override;
  void SetCountdown(int seconds) override;
  bool IsVisible() const override { return isVisible_; }

  void OnYesButton();
  void OnPremiumButton();
  void OnNoButton();

 private:
  HerpElement& Herp() const { return *Owner().FindBelow<HerpElement>(); }
  DarknessGUI& Darkness() const { return *Owner().FindBelow<DarknessGUI>(); }
  World world_;
  PauseHold pause_;
  int countdownSeconds_ = -1;
  bool isVisible_ = false;
};

}  // namespace treadline
