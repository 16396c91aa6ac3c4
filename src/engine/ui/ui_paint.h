#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "engine/forward.h"

namespace engine {

class Texture;
class UiRect;

/// How a part of the interface gets its pixels from its texture.
struct UiLook {
  enum class Kind : uint8_t { Picture, GrayPicture, Letters } kind = Kind::Picture;  // letters: a distance field
  float outline = 0;
  Color outlineColor{0, 0, 0, 1};
  friend bool operator==(const UiLook&, const UiLook&) = default;
};

/// What a canvas shows in this frame, in the order of drawing: triangles in pixels for overlays, else in the world.
/// Colours are not yet multiplied by their alpha. A run without texture is plain colour.
struct UiPicture {
  struct Vertex {
    Vec3 position;
    Vec2 uv;
    Color color;
  };
  struct Run {
    std::shared_ptr<Texture> texture;
    UiLook look;
    uint32_t firstIndex = 0, indexCount = 0;
  };
  std::vector<Vertex> vertices;
  std::vector<uint32_t> indices;
  std::vector<Run> runs;
  void Clear();
  /// Draws equal looks in one run where nothing that lies over them comes between: all icons, then all words. Each run
  /// costs the graphics card's driver more than a dozen pictures.
  void Gather();

 private:
  struct Piece {
    Vec2 low, high;
    size_t run;  // the one that it is drawn with
  };
  std::vector<Piece> pieces_;
  std::vector<Run> gathered_;
  std::vector<uint32_t> inOrder_;
};

/// Handed to a graphic so that it adds itself to the picture, in the units of its own rectangle.
class UiPainter {
 public:
  /// A convex piece, corner by corner.
  struct Corner {
    Vec2 at, uv;
  };
  /// The graphic's own area, with 0, 0 at its pivot.
  Rect Area() const { return area_; }
  /// Its colour with everything that fades it.
  Color Shown() const { return color_; }
  /// What the next pieces are made of.
  void Use(const std::shared_ptr<Texture>&, const UiLook&);
  void Add(std::span<const Corner> convex, Color);
  void Add(Rect where, Rect uv, Color);

 private:
  friend class Ui;
  UiPainter() = default;
  void Begin(const UiRect&, Color);

  struct Point {
    Vec3 position;
    Vec2 uv;
  };
  void Clip(const UiRect& window);

  UiPicture* picture_ = nullptr;
  const UiRect* rect_ = nullptr;
  std::vector<const UiRect*> windows_;  // what shows only a part of its content, from the inside out
  Rect area_;
  Color color_;
  size_t begin_ = 0;  // of the graphic's indices
  std::vector<Point> points_, clipped_;
};

}  // namespace engine
