#pragma once

#include <span>

#include "engine/texture.h"
#include "jobs.h"
#include "sheet.h"

/// The layout of screenshots on a contact sheet: `shrink` times smaller, and `perRow` of them in a row.
struct SheetLayout {
  int viewWidth, viewHeight, shrink, perRow;
  int Width() const { return viewWidth / shrink; }
  int Height() const { return viewHeight / shrink; }
};

/// The screenshots that one process has taken.
class ScreenshotSet {
 public:
  explicit ScreenshotSet(const SheetLayout& layout);
  void Add(const engine::Pixels& view);
  int Count() const { return count_.All()[0]; }
  /// The height of its rows on the contact sheet.
  int Height() const;
  void CopyTo(Sheet& sheet, int top) const;
  void CopyOne(int index, Sheet& sheet, int left, int top) const;

 private:
  SheetLayout layout_;
  Sheet screenshots_;
  SharedArray<int> count_;
};

/// Returns a sheet with all sets below each other.
Sheet LayOut(std::span<const ScreenshotSet> sets, const SheetLayout& layout);
/// Returns a sheet with the pictures of all sets one after the other, without gaps.
Sheet LayOutContinuously(std::span<const ScreenshotSet> sets, const SheetLayout& layout);
