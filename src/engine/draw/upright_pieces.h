#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <tuple>
#include <vector>

#include "engine/draw/still_copies.h"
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
  struct Copy {
    const Texture* from;
    Rect part, place;
    float margin;  // transparent room around it, in pixels of the sheet
  };
  void Add(Corners piece, DrawList::Run run);
  void AddCut(Corners piece, const DrawList::Run& run);
  void AddSteps(const Corners& leaning, const DrawList::Run& run);
  void AddBands(const Corners& leaning, const Copy& copy, const DrawList::Run& run);
  void AddRows(const std::array<DrawList::Vertex, 3>& corners, const DrawList::Run& run);
  const Copy* CopyOf(Corners& piece, const Look& look);
  const Copy* CopyOf(const Texture& from, Rect part, float pixels);
  std::optional<Vec2> FindRoom(Vec2 size);
  void MakeRoom();
  const DrawList& DrawNewCopies(Vec2 size);

  std::vector<DrawList::Vertex> vertices_;
  std::vector<uint32_t> indices_;
  std::vector<DrawList::Run> runs_;
  Vec2 size_{};

  static constexpr int SheetWidth = 2080, SheetHeight = 1024, ColumnWidth = 32;
  std::shared_ptr<Texture> white_;
  std::shared_ptr<DrawTarget> sheet_;  // of all copies
  std::map<std::tuple<uint64_t, float, float, float, float, float>, Copy> copies_;
  std::vector<Copy> new_;
  std::array<float, SheetWidth / ColumnWidth> taken_{};  // how high each column of the sheet is
  bool isFull_ = false;
  int listsSinceEmpty_ = 0;
  DrawList list_;
  StillCopies stills_;
};

}  // namespace engine
