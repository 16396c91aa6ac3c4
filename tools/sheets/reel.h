#pragma once

#include <span>

#include "engine/texture.h"
#include "jobs.h"
#include "sheet.h"

/// How pictures of a game lie on a sheet: so many times smaller, so many in a line. A long row goes on below.
struct Arrangement {
  int viewWidth, viewHeight, shrink, inLine;
  int Width() const { return viewWidth / shrink; }
  int Height() const { return viewHeight / shrink; }
};

/// Pictures that one process takes, one below the other, and how many there are.
class Reel {
 public:
  explicit Reel(const Arrangement& layout);
  void Add(const engine::Pixels& view);
  int Count() const { return count_.All()[0]; }
  /// Of its lines on the sheet.
  int Height() const;
  void CopyTo(Sheet& sheet, int top) const;
  void CopyOne(int picture, Sheet& sheet, int left, int top) const;

 private:
  Arrangement layout_;
  Sheet pictures_;
  SharedRow<int> count_;
};

/// All of them below each other.
Sheet LayOut(std::span<const Reel> reels, const Arrangement& layout);
/// Their pictures one after the other, without gaps.
Sheet LayOutTogether(std::span<const Reel> reels, const Arrangement& layout);
