#include "screenshot_set.h"

#include <algorithm>

namespace {

constexpr int Gap = 2, SetGap = 10, MaxScreenshots = 200;

}  // namespace

ScreenshotSet::ScreenshotSet(const SheetLayout& layout)
    : layout_(layout), screenshots_(layout.Width(), layout.Height() * MaxScreenshots), count_(1) {}

void ScreenshotSet::Add(const engine::Pixels& view) {
  if (count_[0] < MaxScreenshots) screenshots_.Paste(view, 0, layout_.Height() * count_[0]++, layout_.shrink);
}

int ScreenshotSet::Height() const {
  const int rows = std::max((Count() + layout_.perRow - 1) / layout_.perRow, 1);
  return rows * (layout_.Height() + Gap) + SetGap;
}

void ScreenshotSet::CopyTo(Sheet& sheet, int top) const {
  for (int i = 0; i < Count(); ++i)
    CopyOne(i, sheet, i % layout_.perRow * (layout_.Width() + Gap),
            top + i / layout_.perRow * (layout_.Height() + Gap));
}

void ScreenshotSet::CopyOne(int index, Sheet& sheet, int left, int top) const {
  sheet.Copy(screenshots_, layout_.Height() * index, layout_.Height(), left, top);
}

Sheet LayOut(std::span<const ScreenshotSet> sets, const SheetLayout& layout) {
  int height = 0, longest = 1;
  for (const ScreenshotSet& set : sets) {
    height += set.Height();
    longest = std::max(longest, std::min(set.Count(), layout.perRow));
  }
  Sheet sheet(longest * (layout.Width() + Gap), height);
  int top = 0;
  for (const ScreenshotSet& set : sets) {
    set.CopyTo(sheet, top);
    top += set.Height();
  }
  return sheet;
}

Sheet LayOutContinuously(std::span<const ScreenshotSet> sets, const SheetLayout& layout) {
  int count = 0;
  for (const ScreenshotSet& set : sets) count += set.Count();
  const int width = layout.Width() + Gap, height = layout.Height() + Gap;
  Sheet sheet(std::clamp(count, 1, layout.perRow) * width,
              std::max((count + layout.perRow - 1) / layout.perRow, 1) * height);
  int index = 0;
  for (const ScreenshotSet& set : sets)
    for (int i = 0; i < set.Count(); ++i, ++index)
      set.CopyOne(i, sheet, index % layout.perRow * width, index / layout.perRow * height);
  return sheet;
}
