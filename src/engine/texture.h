#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "engine/forward.h"

namespace engine {

/// Colours of a decoded picture: RGBA8, already multiplied by alpha (blend with ONE, ONE_MINUS_SRC_ALPHA),
/// rows from the bottom up, so that pixel 0, 0 is the lower left one.
struct Pixels {
  int width = 0, height = 0;
  bool repeats = false;  // wraps around at its edges: camouflage, ground
  std::vector<uint8_t> rgba;
};

/// A picture for drawing. It goes to the graphics card when it is first drawn or when `Graphics::Upload` says so.
class Texture {
 public:
  Texture();
  virtual ~Texture();
  /// Prepares the smaller copies too, so let a worker call it.
  static std::shared_ptr<Texture> Make(Pixels);
  /// The same, but the colours are asked for when the picture is first drawn.
  static std::shared_ptr<Texture> Make(int width, int height, bool repeats,
                                       std::function<std::vector<uint8_t>()> unpack);
  int width = 0, height = 0;  // as drawn; the graphics card may have fewer pixels

  /// What the graphics card has, or will get. Only the renderer looks inside.
  struct Store;
  Store& Stored() const { return *store_; }
  /// The same picture in another number of pixels; what this one had goes to the other.
  void SwapPixels(Texture& other) { store_.swap(other.store_); }

 protected:
  std::unique_ptr<Store> store_;
};

/// A part of a texture with a point to hold it by.
class Sprite {
 public:
  std::shared_ptr<Texture> texture;
  std::shared_ptr<Texture> overlay;  // tanks only: the unpainted layer, at the same pixels
  Rect pixels;
  Vec2 pivot{.5f, .5f};
  float pixelsPerUnit = 100;
  std::array<float, 4> slice{};
  Vec2 Size() const { return pixels.size / pixelsPerUnit; }
  /// The part as shares of the texture.
  Rect Uv() const;
};

/// How a surface is drawn: the name of a shader (see `Shader` in draw_list.h) and its parameters. Shared by all
/// that have it until one of them makes a copy.
class Material {
 public:
  using Value = std::variant<float, Color, std::shared_ptr<Texture>>;
  std::string name, shader;
  /// Its name begins with the name of the source.
  std::shared_ptr<Material> Copy() const;
  void Set(int32_t id, Value);
  void SetOffset(int32_t textureId, Vec2);
  Vec2 Offset(int32_t textureId) const;
  /// None if it was never set, or set to another kind of value.
  template <class T>
  const T* Find(int32_t id) const {
    const Value* value = FindValue(id);
    return value ? std::get_if<T>(value) : nullptr;
  }

 private:
  const Value* FindValue(int32_t id) const;
  std::vector<std::pair<int32_t, Value>> values_;
  std::vector<std::pair<int32_t, Vec2>> offsets_;
};

/// Parameters that materials and drawables may have.
namespace parameters {
constexpr int32_t BaseMap = NameId("_BaseMap");
constexpr int32_t BaseColor = NameId("_BaseColor"), BaseColorValue = NameId("BaseColorValue");
constexpr int32_t TintColor = NameId("TintColor"), AirHead = NameId("_AirHead"), AirFoot = NameId("_AirFoot");
constexpr int32_t Cutoff = NameId("_Cutoff"), Progress = NameId("_Progress"), SegmentSize = NameId("_SegmentSize");
}  // namespace parameters

/// Triangles in an object's own space.
class Mesh {
 public:
  std::vector<Vec3> vertices;
  std::vector<Vec2> uv;
  std::vector<uint32_t> triangles;
  /// Computed once: a mesh is not changed after it was first drawn, except after a call of `Changed`.
  const Bounds& Extent() const;
  void Changed() { measured_ = false; }

 private:
  mutable Bounds extent_;
  mutable bool measured_ = false;
};

/// A texture that cameras draw into. RGBA8.
class DrawTarget : public Texture {
 public:
  static std::shared_ptr<DrawTarget> Make(int width, int height);
};

}  // namespace engine
