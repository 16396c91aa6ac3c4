#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include <glm/mat4x4.hpp>

#include "engine/scene.h"
#include "engine/texture.h"

namespace engine {

struct UiPicture;

/// How triangles get their colour. Materials name them: Material::shader "Tank" is Shader::Tank. What costs time has
/// a shader of its own, so that ordinary sprites never pay for it.
enum class Shader : uint8_t {
  Sprite,    // texture x colour
  Smoke,     // the same for textures in shades of grey, in half the steps
  Plain,     // texture alone; sprites that are white come here by themselves
  Solid,     // colour
  Gray,      // texture without its colours x colour
  Letters,   // distance field; `second` is the outline's colour, `extra.x` its width as a share of the field
  Tank,      // 2 x pattern x texture, overlay on top; `second` colours the pattern, `extra` is its coordinate
  Cutoff,    // texture where its alpha is above `extra.x`: snow, dissolving smoke
  Mist,      // texture pulled towards the colour `second` by that one's alpha
  Ring,      // a ring over the whole surface, drawn up to the share `extra.x`, clockwise from the top
  Segments,  // upright marks, one at every `extra.x` of the width
  Count
};
/// Shader::Sprite for an empty or unknown name.
Shader ShaderNamed(std::string_view name);

/// What the next triangles are made of. Triangles of equal looks are drawn together.
struct Look {
  Shader shader = Shader::Sprite;
  bool opaque = false;  // covers what lies behind, edges and all: sky, ground. Much cheaper
  const Texture* map = nullptr;
  const Texture* overlay = nullptr;  // of tanks
  const Texture* pattern = nullptr;  // of tanks
  friend bool operator==(const Look&, const Look&) = default;
};

/// How places in the world become pixels: x / w and y / w of the transformed place, w being the distance.
struct View {
  glm::mat4 toPixels{1};
  Vec2 size{1, 1};
  /// Places count in pixels already: overlays.
  static View OfPixels(Vec2 size);
};

/// A picture in the making: triangles in the order of drawing, back to front. Whatever can be seen fills itself in:
///
///     list.Place(owner.Drawn());
///     list.Use({.map = sprite->texture.get()});
///     list.Quad(area, sprite->Uv(), color);
///
/// It is used again in every frame and allocates nothing once it is warm.
class DrawList {
 public:
  struct Vertex {
    Vec2 position, uv;
    uint32_t color = 0, second = 0;
    Vec2 extra{};
  };
  struct Run {
    Look look;
    uint8_t level = 0;  // which of the texture's sizes fits
    bool clipped = false;
    bool upright = false;  // nothing but rectangles along the edges of the screen
    Rect clip;
    uint32_t firstIndex = 0, indexCount = 0;
  };

  void Begin(const View& view);
  const View& Seen() const { return view_; }

  /// Where the next points lie: in an object's space, or anywhere in the world.
  void Place(const Pose& pose);
  void PlaceInWorld() { toPixels_ = view_.toPixels; }
  void Use(const Look& look) { look_ = look; }
  /// From now on only what lies in this rectangle of pixels is drawn.
  void Clip(Rect pixels);
  void StopClipping() { clipped_ = false; }

  /// What these are for, the shader says. The second colour may differ between foot and head of a quad.
  void SetSecond(Color color) { SetSecond(color, color); }
  void SetSecond(Color foot, Color head);
  Vec2 extra{}, extraPerUnit{};  // the latter grows with the place in the object's space
  float glow = 0;                // 1 adds light instead of covering
  bool covers = false;           // nothing lies behind that could be seen: all looks are opaque

  void Quad(Rect where, Rect uv, Color color) { Quad(where, uv, color, color); }
  /// With another colour at its foot.
  void Quad(Rect where, Rect uv, Color head, Color foot);
  /// Corner by corner, around.
  void Quad(const std::array<Vec3, 4>& corners, const std::array<Vec2, 4>& uv, Color color);
  void Draw(const Sprite& sprite, Color color);
  /// Faces the viewer; never higher than this share of the view.
  void Billboard(Vec3 middle, Vec2 size, float degrees, float maxShare, Rect uv, Color color);
  /// A sprite that keeps its borders, however large the area; `scale` is that of the borders.
  void NineSlice(const Sprite& sprite, Rect where, float scale, Color color);
  void Triangles(std::span<const Vec3> points, std::span<const Vec2> uv, std::span<const uint32_t> indices, Color);
  /// What a canvas shows; each corner has its own colour.
  void Picture(const UiPicture& picture);
  /// A band along points of the world, towards the viewer, with the colours of its two ends.
  void Band(std::span<const Vec3> points, float width, Color from, Color to);

  /// Whether these are the corners, around, of a rectangle that is not turned.
  static bool IsUpright(std::span<const Vertex, 4> corners);
  /// The pixel of a place in the space of `Place`.
  Vec2 Pixel(Vec3 point) const;

  std::span<const Vertex> Vertices() const { return vertices_; }
  std::span<const uint32_t> Indices() const { return indices_; }
  std::span<const Run> Runs() const { return runs_; }

 private:
  bool IsOutside(std::span<const Vec2> pixels) const;
  uint8_t FittingLevel(float texelsPerPixelSquared) const;
  bool EndsUpright(uint32_t indexCount) const;
  bool EndsSmall(uint32_t indexCount) const;
  void Suit(Run& last, Look& look, uint8_t& level, uint32_t indexCount) const;
  bool TrimFrame(Rect& uv) const;
  void Repeat(std::span<const Vec2> uv, std::span<const uint32_t> indices, uint32_t color);
  /// Texels to a pixel, squared: of a triangle that is in the list, or of any two of its sides.
  float Density(uint32_t first, uint32_t a, uint32_t b, uint32_t c) const;
  float Density(Vec2 uv, Vec2 otherUv, Vec2 pixels, Vec2 otherPixels) const;
  void TakePieces(const UiPicture& picture, std::span<const uint32_t> indices, uint8_t level);
  void Extend(uint8_t level, uint32_t indexCount, uint32_t commonColor);
  uint32_t Pack(Color color) const;

  View view_;
  uint32_t secondFoot_ = 0, secondHead_ = 0;
  glm::mat4 toPixels_{1};
  Look look_;
  bool clipped_ = false;
  Rect clip_;
  std::vector<Vertex> vertices_;
  std::vector<uint32_t> indices_;
  std::vector<Run> runs_;
  std::vector<Vec2> projected_;
};

}  // namespace engine
