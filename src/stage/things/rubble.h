#pragma once

#include <array>
#include <memory>
#include <vector>

#include "engine/drawables.h"

namespace core {
class Random;
}

namespace treadline {

/// The pictures of a thing, broken into pieces of themselves. They fall, and lie still on the ground afterwards.
class Rubble final : public engine::Drawable {
 public:
  /// All fall at once into a low heap. Gives half its width.
  float Collapse(const engine::Object& thing);
  /// The pieces lean over together and come loose on the way, until they lie down. What the thing stands on keeps
  /// standing, and what lies beside it.
  void Break(const engine::Object& thing);
  /// To the right, about their foot.
  void Lean(float degrees);
  /// Each piece comes to lie where it is.
  void LieDown();

  engine::Bounds WorldBounds() const override;
  void Fill(engine::DrawList& list) const override;
  bool IsComplete() const override { return !pieces_.empty(); }

 private:
  struct Piece {
    std::shared_ptr<engine::Sprite> sprite;
    std::array<engine::Vec2, 4> corners{}, uv{};  // about its middle; of the texture
    engine::Color color;
    engine::Vec2 from{}, to{};
    float turn = 0, begins = 0, lasts = 0;  // radians until it lies; seconds
    float slack = 0;                        // as a share of the way down, how far it stays behind
    bool stands = false;
    std::array<engine::Vec3, 4> drawn{};
  };
  bool Moves() const override { return true; }
  void Advance(float seconds) override;
  static Piece Cut(const engine::SpriteDrawable& picture, const std::array<engine::Vec2, 4>& shares);
  void CutShort(const engine::SpriteDrawable& picture, core::Rect area, bool areTorn, core::Random& dice);
  void CutAcross(const engine::SpriteDrawable& picture, core::Random& dice);
  float LeanOf(const Piece& piece) const;
  void FallOnHeap(Piece& piece, float stood, engine::Vec2 heap, core::Random& dice) const;
  void ForgetBuried();
  void Draw();

  std::vector<Piece> pieces_;
  engine::Vec2 foot_{};
  float lean_ = 0, age_ = 0;
  bool falls_ = false;
  engine::Bounds bounds_;
};

}  // namespace treadline
