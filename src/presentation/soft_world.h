#pragma once

#include "presentation/herp_element.h"

namespace treadline {

/// Fills its image with a dim, blurred picture of the world, taken in the moment when its screen comes. Without a
/// graphics driver the image stays as it is.
class SoftWorldGUI final : public Component, public IGUI {
 public:
  void OnShow(Universe& universe) override;
  void OnHide(Universe&) override {}
};

}  // namespace treadline
