#include "engine/draw/still_copies.h"

#include <algorithm>
#include <cmath>

#include "engine/draw/texture_store.h"

namespace engine {

namespace {

Color ColorOf(uint32_t bytes) {
  const auto share = [bytes](int shift) { return static_cast<float>(bytes >> shift & 255) / 255; };
  return {share(0), share(8), share(16), share(24)};
}

}  // namespace

void StillCopies::BeginList(Vec2 view) {
  constexpr int64_t Kept = 40;
  constexpr float Views = 6.5f;
  ++list_;
  mostPixels_ = Views * view.x * view.y;
  hasPainted_ = false;
  std::erase_if(copies_, [this](const auto& entry) {
    const Copy& copy = entry.second;
    if (copy.last + (copy.picture ? Kept : 2) >= list_) return false;
    if (copy.picture) pixels_ -= static_cast<float>(copy.picture->width * copy.picture->height);
    return true;
  });
}

void StillCopies::Use(Corners& piece, DrawList::Run& run) {
  constexpr float Smallest = 2000, LargestSide = 4096;  // pixels
  constexpr int64_t Patience = 20, Rest = 300;          // lists, frames
  const Look& look = run.look;
  if (!look.map || (look.shader > Shader::Plain && look.shader != Shader::Mist)) return;
  const Texture::Store& store = look.map->Stored();
  if (store.isTarget || store.keepsPixels || store.bytesPerPixel != 4) return;
  const auto& [a, b, c, d] = piece;
  const Vec2 way = c.position - a.position, uvWay = c.uv - a.uv;
  if (uvWay.x == 0 || uvWay.y == 0 || (a.uv.x != b.uv.x && a.uv.y != b.uv.y)) return;
  if (a.color != c.color || b.color != d.color || a.color != b.color || a.color >> 24 == 0) return;

  // What repeats shows another part in every frame.
  const bool isWhole = store.repeats && look.shader != Shader::Mist;
  if (std::abs(way.x * way.y) < (isWhole ? 50 : Smallest)) return;
  const Rect part = isWhole ? Rect{{0, 0}, {1, 1}} : Rect{glm::min(a.uv, c.uv), glm::abs(uvWay)};
  const Vec2 size = glm::round(glm::abs(way / uvWay) * part.size);
  const bool isExact = size == glm::round(part.size * store.Size()) && a.position == glm::round(a.position);
  if (isExact && look.shader == Shader::Plain) return;
  Copy& copy = copies_[{store.serial, look.shader, part.min.x, part.min.y, part.size.x, part.size.y, size.x, size.y,
                        a.color, a.second, c.second}];
  if (copy.last != list_) ++copy.wanted;
  copy.last = list_;
  if (!copy.picture) {
    // One at a time, or a frame would wait for all of them.
    if (copy.wanted < Patience || hasPainted_ || pixels_ + size.x * size.y > mostPixels_) return;
    if (std::max(size.x, size.y) > LargestSide) return;
    hasPainted_ = true;
    copy.picture = Paint(piece, run, part, size);
    pixels_ += size.x * size.y;
  }
  // What is seen by its copies alone leaves the driver until it is needed again.
  if (store.unpack && store.drawn - store.used > Rest) look.map->Stored().LeaveCard();
  const Vec2 begin = a.position, from = (a.uv - part.min) / part.size, step = glm::sign(way * uvWay) / size;
  for (DrawList::Vertex& corner : piece) corner.uv = from + (corner.position - begin) * step;
  run.look = {.shader = Shader::Plain, .opaque = look.opaque, .map = copy.picture.get()};
  run.level = 0;
}

std::shared_ptr<DrawTarget> StillCopies::Paint(const Corners& piece, const DrawList::Run& run, Rect part, Vec2 size) {
  auto picture = DrawTarget::Make(static_cast<int>(size.x), static_cast<int>(size.y));
  picture->Stored().addsUp = true;
  const bool isLow = (piece[0].position.y < piece[2].position.y) == (piece[0].uv.y < piece[2].uv.y);
  const DrawList::Vertex &low = piece[isLow ? 0 : 2], &high = piece[isLow ? 2 : 0];
  picture->Stored().paint = [this, look = run.look, part, color = ColorOf(low.color), foot = ColorOf(low.second),
                             head = ColorOf(high.second)](Vec2 whole) -> const DrawList& {
    drawing_.Begin(View::OfPixels(whole));
    drawing_.Use({.shader = look.shader == Shader::Mist ? look.shader : Shader::Sprite, .map = look.map});
    drawing_.SetSecond(foot, head);
    drawing_.Quad({{0, 0}, whole}, part, {color.r / color.a, color.g / color.a, color.b / color.a, color.a});
    return drawing_;
  };
  return picture;
}

}  // namespace engine
