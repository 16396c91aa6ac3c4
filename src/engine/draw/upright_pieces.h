#pragma once

#include <array>
#include <memory>
#include <span>
#include <vector>

#include "engine/draw/picture_copies.h"
#include "engine/draw_list.h"

namespace engine {

/// Triangles on their way to the driver.
struct Drawing {
  View view;
  std::span<const DrawList::Vertex> vertices;
  std::span<const uint32_t> indices;
  std::span<const DrawList::Run> runs;
  explicit Drawing(const DrawList& list)
      : view(list.Seen()), vertices(list.Vertices()), indices(list.Indices()), runs(list.Runs()) {}
};

/// Cuts what leans into upright rectangles. The software driver draws those several times as fast, and a single leaning
/// thing slows down all that lies near it. What they show may lean, as long as every pixel takes one texel alone: so
/// small pictures have a finer copy, in which nobody sees texels.
class UprightPieces {
 public:
  UprightPieces();
  /// The same picture for a target of this size. It holds until the next one is cut.
  Drawing Cut(const DrawList& list, Vec2 target);

 private:
  using Corners = std::array<DrawList::Vertex, 4>;  // around
  void Add(Corners piece, DrawList::Run run);
  void AddCut(Corners piece, const DrawList::Run& run);
  void AddSteps(const Corners& leaning, int axis, const DrawList::Run& run);
  void AddBands(const Corners& leaning, const PictureCopies::Copy& copy, const DrawList::Run& run);
  void AddRows(std::span<const DrawList::Vertex> corners, const DrawList::Run& run);
  const PictureCopies::Copy* CopyOf(Corners& piece, const Look& look);
  const PictureCopies::Copy* CopyOf(const Texture& from, Rect part, float pixels);

  std::vector<DrawList::Vertex> vertices_;
  std::vector<uint32_t> indices_;
  std::vector<DrawList::Run> runs_;
  Vec2 size_{};

  std::shared_ptr<Texture> white_;
  PictureCopies copies_;
};

}  // namespace engine
