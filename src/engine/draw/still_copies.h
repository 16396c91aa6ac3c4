#pragma once

#include <array>
#include <map>
#include <memory>
#include <tuple>

#include "engine/draw_list.h"

namespace engine {

/// Copies of what is drawn upright, large and for a while in the same size and colour: sky, hills, trees, buttons. The
/// software driver draws a picture several times as fast if it needs no scaling, no colour and no place between two
/// pixels.
class StillCopies {
 public:
  using Corners = std::array<DrawList::Vertex, 4>;
  /// Once for each list that is drawn.
  void BeginList(Vec2 view);
  /// Draws the piece from its copy, if there is one.
  void Use(Corners& piece, DrawList::Run& run);

 private:
  struct Copy {
    std::shared_ptr<DrawTarget> picture;  // none until it was wanted for a while
    int64_t wanted = 0, last = 0;         // lists
  };
  using Key = std::tuple<uint64_t, Shader, float, float, float, float, float, float, uint32_t, uint32_t, uint32_t>;
  std::shared_ptr<DrawTarget> Paint(const Corners& piece, const DrawList::Run& run, Rect part, Vec2 size);

  std::map<Key, Copy> copies_;
  int64_t list_ = 0;
  float pixels_ = 0, mostPixels_ = 0;  // of all copies
  bool hasPainted_ = false;
  DrawList drawing_;
};

}  // namespace engine
