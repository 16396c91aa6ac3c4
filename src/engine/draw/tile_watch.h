#pragma once

#include <vector>

#include "engine/draw_list.h"

namespace engine {

/// The software driver collects what is drawn and paints it tile by tile, several times as fast in a tile that got
/// nothing but upright rectangles. This knows when it is worth its price to paint what it has before the next run.
class TileWatch {
 public:
  /// Nothing is collected yet for a picture of this size.
  void Begin(Vec2 size);
  /// Takes note of a run; true if it should begin a new collection.
  bool Parts(const DrawList& list, const DrawList::Run& run);

 private:
  struct Tile {
    float upright = 0;  // pixels of rectangles that lose their speed with the first turned thing
    bool isTurned = false;
  };
  float Add(const DrawList& list, const DrawList::Run& run);
  float AddPiece(Vec2 low, Vec2 high, bool upright, bool covers);

  std::vector<Tile> tiles_;
  int columns_ = 0, rows_ = 0;
  Vec2 size_{};
};

}  // namespace engine
