#pragma once

#include "components/enums.h"
#include "engine/localization.h"
#include "engine/text.h"
#include "ui/kit/kit.h"

namespace treadline {

/// The options: volume, language, fire mode and others. Most are stored in components of the player's world, whose
/// changes the labels follow.
class OptionsGUI final : public Popup<OptionsGUI> {
 public:
  Ref<Slider> MusicSlider, SoundSlider;
  Ref<Toggle> VibrationSwitch;
  Ref<Object> LanguageLeft, LanguageRight, CreditsButton, PrivacyOptionsButton, AchievementsButton, ContactButton;
  Ref<Label> LanguageText;
  Ref<LocalizedLabel> FireModeStringEvent, GraphicsQualityStringEvent;

  static void Build(Object& canvas);
  void Created() override;
  void OnUniverseInitializationCompleted(Universe& worlds) override;
  void Show();
  void OnCloseButton() override;

  void OnLanguageChanged(std::string_view code);
  void OnFireModeChanged(PlayerAimModeEnum mode);
  void OnGraphicsQualityChanged(GraphicsQualityEnum quality);

  void StepLanguage(int direction);
  void CycleFireMode(int direction);
  void StepGraphicsQuality(int direction);
  void OnCreditsClick();
  void OnPrivacyOptionsClick();
  void OnAchievementsClick();
  void OnReportIssue();

 private:
  void AddSettings(Object& panel);
  void OnBeforeShow();
  void ShowVolumes();
  void ShowAvailableButtons();
  Entity Player() const;
  ecs::Subscription gameResumed_;
  Entity musicRecord_, soundRecord_;  // store the volumes
};

/// Makes the button on the same object open the options.
class OptionsButton final : public WorldAuthoringBehaviour {
 public:
  void Created() override;
};

}  // namespace treadline
