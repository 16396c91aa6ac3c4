#pragma once

#include "ui/hud/level_buttons.h"

namespace treadline {

/// Pays the reward of a level once more, for a video. It is lit while there is one.
class DoubleRewardButton final : public LevelButton {
 public:
  void Created() override;
  void OnShow(Universe& universe) override;
  void OnHide(Universe& universe) override;
  void OnClick() override;
  void UpdateBackground(bool isVideoAvailable);
};

}  // namespace treadline
