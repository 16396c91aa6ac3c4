#pragma once

#include <memory>
#include <string_view>

#include "engine/drawables.h"

namespace treadline {

/// A drum or whatever else rolls. Its body turns; what one sees behind it and the light that lies over it stay upright.
class RollingPicture final : public engine::SpriteDrawable {
 public:
  /// The drawing has a group for each of the three. What tumbles comes to rest on a side, not on an edge.
  void Show(std::string_view sheet, std::string_view drawing, bool tumbles);

  engine::Bounds WorldBounds() const override;
  void Fill(engine::DrawList& list) const override;

 private:
  bool Moves() const override { return true; }
  void Advance(float seconds) override;

  std::shared_ptr<engine::Sprite> behind_, light_;
  bool tumbles_ = false;
  float before_ = 0, settled_ = 0;  // degrees: how it lay, and how far it has turned by itself to lie well
};

}  // namespace treadline
