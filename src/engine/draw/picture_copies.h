#pragma once

#include <array>
#include <compare>
#include <map>
#include <memory>
#include <vector>

#include "engine/draw_list.h"

namespace engine {

/// Copies of pictures in the size and colour in which they are shown, side by side on one sheet. The software driver
/// draws a picture several times as fast if it needs no scaling, no colour and no place between two pixels, and changes
/// between textures cost it more than small pictures do.
class PictureCopies {
 public:
  using Corners = std::array<DrawList::Vertex, 4>;
  struct Squares {
    int column = 0, row = 0, columns = 0, rows = 0;
  };
  struct Copy {
    Squares in;  // none until there is room
    bool IsThere() const { return in.rows > 0; }
    Rect place;                    // on the sheet, in pixels
    float margin = 0;              // so many pixels around it belong to it
    int64_t last = 0, wanted = 0;  // lists
  };
  const Texture& Sheet() const { return *sheet_; }
  /// Once for each list that is drawn. What lies over the world mostly stands still.
  void BeginList(Vec2 view, bool isOverlay);
  /// Shows an upright piece by its copy, if it has looked the same for a while.
  void Use(Corners& piece, DrawList::Run& run);
  /// A copy for what is turned: with finer pixels, so that nobody sees them, and transparent around. None while there
  /// is no room.
  const Copy* FineCopyOf(const Texture& picture, Rect part, Vec2 size, float margin);

 private:
  struct Key {
    uint64_t serial;  // of the texture
    Shader shader;
    std::array<float, 9> places;
    std::array<uint32_t, 3> colors;
    auto operator<=>(const Key&) const = default;
  };
  bool IsDue(Copy& copy);
  bool UseStill(Corners& piece, DrawList::Run& run);
  void MakeSheet(Vec2 view);
  void MakeRoom();
  bool IsShown(const Copy& copy) const;
  void Mark(const Squares& place, uint8_t taken);
  int PassTaken(const Squares& place) const;
  bool FindRoom(Copy& copy, Vec2 size, float margin);
  DrawList& Painter(const Copy& copy);

  std::shared_ptr<DrawTarget> sheet_;
  int columns_ = 0;
  std::vector<uint8_t> taken_;  // whether something lies on a square, row by row
  DrawList added_;              // painted before the sheet is shown again
  bool isPainted_ = true;
  Vec2 refused_{};  // the size for which there was no room last
  std::map<Key, Copy> copies_;
  int64_t list_ = 0, emptied_ = 0, paintedIn_ = 0;
  bool isOverlay_ = false;
  float painted_ = 0;  // pixels, in this frame
};

}  // namespace engine
