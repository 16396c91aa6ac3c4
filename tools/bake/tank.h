#pragma once

#include <nlohmann/json.hpp>
#include <string>
#include <vector>

#include "atlas.h"
#include "drawing.h"

namespace bake {

/// Vehicles are drawn larger than life: this many drawing units are one world unit.
constexpr double VehicleUnits = 104;

/// One row of looks.json, composed from its hull, its turret and its gun.
struct TankDrawing {
  std::string name, svg;
  std::string hidden, colours;  // selectors of groups that this look leaves out; style of the mud it wears
  ViewBox view;
  std::string description;  // where wheels, ring and muzzle are, for the game
  double scale = 1;         // pixels to one drawing unit
  double middle = 0, ground = 440, ringX = 0, ringY = 0, trunnionX = 0, trunnionY = 0;
};

/// A row of looks.json may stand on another one and tell only what differs.
nlohmann::json WholeRow(const nlohmann::json& looks, const std::string& name);
TankDrawing ComposeTank(const Parts&, const Path& art, const std::string& name, const nlohmann::json& look);

/// Hull, turret, mantlet, barrel and belly; each as a grey layer that takes paint and one that lies over it.
std::vector<Piece> DrawTank(const Cache&, const TankDrawing&);

/// Wheels, sprocket, idler, roller and track link: what all tanks share.
std::vector<Piece> DrawRunningGear(const Cache&, const Parts&);

}  // namespace bake
