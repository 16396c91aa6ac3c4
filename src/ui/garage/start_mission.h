#pragma once

#include "engine/text.h"
#include "ui/garage/ammunition.h"

namespace treadline {

/// The last look before the fight: what it costs, how many shots there are, how hard it will be.
class StartMissionGUI final : public Popup<StartMissionGUI> {
 public:
  Ref<PlateButton> StartButton;
  Ref<UIPulsing> StartButtonPulsing;
  Ref<Image> TankImage;
  Ref<BulletDisplayGUI> Normal, Armor;
  Ref<Label> NormalShotsText, ArmorShotsText, DifficultyText;
  Ref<Object> AmmoRow;

  static void Build(Object& popups);
  /// Grey, and a tap says why.
  void SetStartBlocked(bool isBlocked);
  void OnStartButton();
  void OnCloseButton() override;
};

}  // namespace treadline
