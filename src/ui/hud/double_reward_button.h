#pragma once

#include "components/prelude.h"
#include "presentation/herp_element.h"

namespace treadline {

/// Pays the reward of a level once more, for a video. It is lit while there is one.
class DoubleRewardButton final : public Component, public IGUI {
 public:
  void Created() override;
  void OnShow(Universe& universe) override;
  void OnHide(Universe& universe) override;
  void OnClick();
  void UpdateBackground(bool isVideoAvailable);

 private:
  World world_;
};

}  // namespace treadline
