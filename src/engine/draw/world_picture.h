#pragma once

#include <cstdint>
#include <memory>

#include "engine/draw_list.h"

namespace engine {

/// What the cameras see of the world, unless it goes to the screen at once: it is smaller, gets smooth edges, or is
/// kept while the world stands still.
struct WorldPicture {
  struct World {
    uint64_t look = 0;  // another number as soon as a pixel may be another; 0 while it moves
    int quality = 1;
    Vec2 size{};  // of the screen
    bool operator==(const World&) const = default;
  } shown;
  std::shared_ptr<DrawTarget> target;  // none if the world goes to the screen at once

  /// Goes on from the look of the lists before.
  static uint64_t LookOf(const DrawList& list, uint64_t before);
  /// Makes room for another world. False if the picture of this one is there already.
  bool Change(const World& to);
};

}  // namespace engine
