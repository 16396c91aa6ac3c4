#include "engine/draw/tile_watch.h"

#include <algorithm>

namespace engine {

namespace {

constexpr float Side = 64;              // of the driver's tiles, in pixels
constexpr float PriceOfParts = 2.5e5f;  // pixels that are drawn slowly in the time that a new collection takes

}  // namespace

void TileWatch::Begin(Vec2 size) {
  size_ = size;
  columns_ = static_cast<int>(size.x / Side) + 1;
  rows_ = static_cast<int>(size.y / Side) + 1;
  tiles_.assign(static_cast<size_t>(columns_ * rows_), {});
}

bool TileWatch::Parts(const DrawList& list, const DrawList::Run& run) {
  if (Add(list, run) < PriceOfParts) return false;
  Begin(size_);
  Add(list, run);
  return true;
}

/// How many pixels lose their speed by it.
float TileWatch::Add(const DrawList& list, const DrawList::Run& run) {
  const Vec2 scale = size_ / list.Seen().size;
  const Vec2 from = run.clipped ? run.clip.min : Vec2(0), to = run.clipped ? run.clip.Max() : list.Seen().size;
  const auto indices = list.Indices().subspan(run.firstIndex, run.indexCount);
  float lost = 0;
  for (size_t i = 0; i < indices.size(); i += 6) {
    const auto piece = indices.subspan(i, std::min<size_t>(6, indices.size() - i));
    const auto corner = [&](uint32_t index) { return list.Vertices()[index].position; };
    Vec2 low = corner(piece[0]), high = low;
    for (const uint32_t index : piece) {
      low = glm::min(low, corner(index));
      high = glm::max(high, corner(index));
    }
    const bool upright = piece.size() == 6 && std::ranges::all_of(piece, [&](uint32_t index) {
                           const Vec2 at = corner(index);
                           return (at.x == low.x || at.x == high.x) && (at.y == low.y || at.y == high.y);
                         });
    low = glm::max(low, from) * scale;
    high = glm::min(high, to) * scale;
    if (low.x < high.x && low.y < high.y) lost += AddPiece(low, high, upright, run.look.opaque);
  }
  return lost;
}

float TileWatch::AddPiece(Vec2 low, Vec2 high, bool upright, bool covers) {
  float lost = 0;
  const auto place = [](float pixel, int count) { return std::clamp(static_cast<int>(pixel / Side), 0, count - 1); };
  for (int row = place(low.y, rows_); row <= place(high.y, rows_); ++row) {
    for (int column = place(low.x, columns_); column <= place(high.x, columns_); ++column) {
      Tile& tile = tiles_[static_cast<size_t>(row * columns_ + column)];
      const Vec2 from = Vec2(column, row) * Side, to = glm::min(from + Side, size_);
      const Vec2 inside = glm::min(high, to) - glm::max(low, from);
      const float pixels = inside.x * inside.y;
      if (!upright) {
        lost += tile.upright;
        tile = {0, true};
      } else if (covers && inside == to - from) {
        tile = {pixels, false};  // the driver forgets what lies below
      } else if (tile.isTurned) {
        lost += pixels;
      } else {
        tile.upright += pixels;
      }
    }
  }
  return lost;
}

}  // namespace engine
