#pragma once

#include <optional>
#include <vector>

#include "engine/ui.h"

namespace engine {

/// The line of sight through a pixel of a canvas.
class Sight {
 public:
  Sight(const Canvas&, Vec2 pixel);
  /// Where it meets the object's plane, in the object's units; nothing when it passes.
  std::optional<Vec2> On(const Object&) const;

 private:
  Vec3 from_{}, direction_{0, 0, 1};
  bool sees_ = true;
};

/// What the groups above a rectangle make of it.
struct GroupSum {
  float alpha = 1;
  bool interactable = true, blocksPointer = true;
};

/// All active rectangles below canvases, flat and in the order of drawing.
struct Ui::Tree {
  struct Node {
    UiRect* rect;
    UiRect* above;
    size_t end;  // behind the last one below it
  };
  struct Sheet {
    Canvas* canvas;
    int order;
    bool overlay;
    size_t first, end;
  };
  std::vector<Canvas*> canvases;
  std::vector<Node> nodes;
  std::vector<Sheet> sheets;
  std::vector<Canvas*> drawn;
  UiPainter painter;
  bool stale = true;
  int64_t version = 0;  // another one each time the list was made

  int64_t NextNumber() { return ++lastNumber_; }
  static GroupSum SumOfGroups(const UiRect&);
  /// Follows changes of the tree and of the canvases' order.
  void Refresh();
  /// The objects that the pixel touches, from the top down.
  void FindHits(Vec2 pixel, std::vector<Object*>& hits, bool onlyFirst);
  /// Where an object is drawn, or else the nearest one above it; below all others when none of them is.
  size_t PlaceOf(const Object&);
  /// The first that keys may reach: the topmost thing that covers its whole canvas hides what lies below it.
  size_t FirstUncovered();
  /// Places all rectangles and arranges what has changed or, where given, everything within.
  void Arrange(const UiRect* within);

 private:
  static uint64_t SignatureOf(const UiRect&, int axis);
  bool ArrangeOne(UiRect&, int axis, bool force);
  void PlaceFrom(size_t first);
  void Collect(Object&, UiRect* above, const Canvas& canvas);
  bool IsSorted() const;
  const Scene* alone_ = nullptr;  // the only one that is shown, if any
  int64_t lastNumber_ = 0;
  int arranging_ = 0;
};

}  // namespace engine
