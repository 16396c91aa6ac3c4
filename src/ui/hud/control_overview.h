#pragma once

#include <array>

#include "components/enums.h"
#include "engine/text.h"
#include "ui/kit/popup.h"

namespace treadline {

class ButtonGroup;

/// The three ways to fire, of which the player picks one here, and what a hit on each zone of a tank does.
class ControlOverviewGUI final : public Popup<ControlOverviewGUI> {
 public:
  Ref<Object> InstantHighlight, AimAndReleaseHighlight, ButtonAimHighlight;
  Ref<ButtonGroup> Cards;  // in the order of the modes
  Ref<Label> NeckDamageText, TowerDamageText, CaterpillarDamageText, BodyDamageText;
  static void Build(Object& canvas);
  void Show();
  void SelectMode(PlayerAimModeEnum mode);
  void SetHighlight(PlayerAimModeEnum mode);
  void SetDamageTexts();
  /// "150 %" of what the shell would do elsewhere.
  static std::string FormatDamagePercent(HitZoneEnum zone);
};

}  // namespace treadline
