#pragma once

#include <array>
#include <map>
#include <string>
#include <vector>

#include "atlas.h"
#include "drawing.h"

namespace bake {

constexpr double SceneryUnits = 52;  // drawing units to a world unit: one pixel at 1080 lines

/// A sprite that waits to be drawn.
struct Order {
  std::string name, svg, styleSheet;
  std::string tinder, sound;  // what fire finds in it, and its clip when it breaks, if the drawing says so
  ViewBox view;
  double scale = 1, pixelsPerUnit = SceneryUnits;
  double pivotX = 0, pivotY = 0;  // in drawing units from the upper left corner
  std::array<double, 4> slice{};
  double period = 0;  // a strip or tile that repeats after so many units
  bool trim = true, repeats = false, turnsAboutMiddle = false;
  std::vector<double> cell;  // the part of the drawing that it takes: x, y, width, height

  /// Tells it from every other one.
  uint64_t Source() const;
};

Piece Make(const Cache&, const Order&);

/// Orders by the sheet in which their sprites will lie.
using Sheets = std::map<std::string, std::vector<Order>>;
/// One drawing gives one sprite, or one for each of its icons, groups or cells.
void AddDrawing(const Path& art, const Path& file, const Parts&, Sheets&);
/// Paints are rows of a table: name, pattern, three colours, the colour of the wheels.
void AddPaints(const Path& art, const Parts&, Sheets&);

}  // namespace bake
