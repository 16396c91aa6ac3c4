#pragma once

#include "ui/garage/garage_gui.h"

namespace treadline {

/// The empty places of the screen. What stands in them comes and goes with the garage; popups lie above it and open
/// when they are asked for.
struct GarageScreen {
  Object& Title;     // beside the back button, 490 x 116
  Object& Counters;  // a row at the upper right, 78 high, held at its right end
  Object& Tools;     // a column of buttons on the left: see AddGarageTool
  Object& Gifts;     // buttons behind the gift box: see AddGarageGift
  Object& Upgrades;  // the lower left, 1260 x 304
  Object& Tanks;     // the right side between counters and purchase, 330 x 562
  Object& Purchase;  // above the way into the fight, 480 x 112
  Object& Level;     // there while nothing is for sale, 480 x 120
  Object& Floor;     // the whole view, for what stands beside the tank
  Object& Popups;
};
GarageScreen BuildGarageScreen(Object& canvas);

}  // namespace treadline
