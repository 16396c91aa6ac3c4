#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "engine/draw/shown_parts.h"
#include "engine/texture.h"

namespace engine {

class DrawList;
class PaintedSheet;

/// Names of things on the graphics card whose owners are gone. Owners may end on any thread and after the card.
struct GlTrash {
  std::mutex mutex;
  std::vector<uint32_t> textures, framebuffers;
};

/// A picture in halving sizes, each a texture of its own: the software driver is three times as fast on textures
/// without smaller copies, and a flat sprite needs only one size at a time.
struct Texture::Store {
  struct Level {
    int width = 0, height = 0;
    std::vector<uint8_t> pixels;  // blue, green, red, alpha; or one byte each. Empty once the card has them
    uint32_t name = 0;
  };
  std::vector<Level> levels;
  Vec2 Size() const { return levels.empty() ? Vec2(1) : Vec2(levels[0].width, levels[0].height); }
  std::function<std::vector<uint8_t>()> unpack;        // gives the pixels whenever the card lacks them
  std::function<const DrawList&(Vec2 size)> paint;     // or draws them, in each of the sizes
  std::vector<std::shared_ptr<PaintedSheet>> painted;  // the same tank in the paints that are worn
  void Fill(std::vector<uint8_t> rgba);
  void LeaveCard(size_t firstLevel = 0);
  int64_t drawn = 0;   // the last frame that showed it
  int64_t sleeps = 0;  // of the computer, before it was last sure to be whole
  bool repeats = false, isTarget = false;
  ShownParts shown;
  int hollowBorder = -1;    // outside this many pixels nothing behind can be seen; -1: it has holes
  bool isResolved = false;  // a target that takes in pictures with smooth edges
  int bytesPerPixel = 4;
  bool addsUp = false;      // a target for finer copies: painting adds to it
  bool isExact = false;     // its pixels are never mixed
  const uint64_t serial = ++lastSerial;
  static inline std::atomic<uint64_t> lastSerial{0};
  int dirtyFrom = 0, dirtyTo = 0;  // rows that have changed since they went to the card
  bool keepsPixels = false;        // they change now and then
  uint32_t framebuffer = 0;
  std::shared_ptr<GlTrash> trash;
  ~Store() { LeaveCard(); }
};

}  // namespace engine
