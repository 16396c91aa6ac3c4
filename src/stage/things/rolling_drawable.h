#pragma once

#include <memory>
#include <string_view>

#include "engine/drawables.h"

namespace treadline {

/// Draws a barrel or another rolling object, seen from its end, as three sprites: the end turns; the side, of which a
/// part is visible behind it, and the light on both stay upright.
class RollingDrawable final : public engine::SpriteDrawable {
 public:
  /// `prefix` is common to the three sprites. An object that `tumbles` comes to rest on a side, not on an edge.
  void Show(std::string_view sheet, std::string_view prefix, bool tumbles);

  engine::Bounds WorldBounds() const override;
  void Fill(engine::DrawList& list) const override;

 private:
  bool Moves() const override { return true; }
  void Advance(float seconds) override;

  std::shared_ptr<engine::Sprite> side_, light_;  // the inherited `sprite` is the end
  bool tumbles_ = false;
  float lastAngle_ = 0;  // at the last update, in degrees
  float extraTurn_ = 0;  // degrees by which a tumbling object is drawn turned further, so that it rests on a side
};

}  // namespace treadline
