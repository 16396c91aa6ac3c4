#pragma once

#include <memory>
#include <vector>

#include "engine/draw_list.h"

namespace engine {

/// The pieces of a tank in the paint that it wears. They come as shades and, in a second picture, as what is never
/// painted; with the pattern these are three pictures for every pixel. So they are put together once, on the graphics
/// card, and from then on the tank is drawn like any other sprite.
class PaintedSheet : public Texture {
 public:
  struct Paint {
    std::shared_ptr<Texture> pattern;
    Color color;
    Vec2 offset{};  // of the pattern
    friend bool operator==(const Paint&, const Paint&) = default;
  };
  /// The painted sheet that a sprite is on. All tanks that look the same share it.
  static const Texture& Of(const Sprite& sprite, const Paint& paint);

  PaintedSheet(const Sprite& sprite, const Paint& paint);

 private:
  struct Piece {
    Vec2 corner, size, pivot;  // in pixels; the pattern lies around the pivot
    float pixelsPerUnit;
    friend bool operator==(const Piece&, const Piece&) = default;
  };
  void Add(const Sprite& sprite);
  void MakeRoom() const;
  void Unpack() const;
  const DrawList& Draw(Vec2 size);

  const Texture& shade_;
  std::shared_ptr<Texture> overlay_;
  Paint paint_;
  int64_t lastFrame_ = 0;
  std::vector<Piece> pieces_;
  DrawList list_;
};

}  // namespace engine
