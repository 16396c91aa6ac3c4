#pragma once

#include "components/prelude.h"

namespace treadline {

class PlayerXpBarGUI;

/// What comes up in a level when something happens: offers, stories, promotions, medals.
void BuildLevelPopups(Object& canvas);
void RegisterSpeechBubbles();

/// The bar of experience, so many units above the lower edge of its panel.
PlayerXpBarGUI& AddXpBar(Object& panel, float fromBottom);

}  // namespace treadline
