#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/color.h"
#include "engine/scene.h"

namespace treadline {

/// Vehicles that drive by behind the road, one behind the other: a train, a column of trucks, a boat, a plane.
struct Passage {
  std::vector<std::string_view> vehicles;  // the first one leads
  float from = 0;                          // they come once the player's tank is here
  float speed = 9;                         // units a second; below 0 to the left
  std::optional<float> stop;               // where the first one comes to rest; else they drive out of view
  std::optional<float> lead;               // so far before the tank the first one stays; they drive and halt with it
  float up = 0;                            // over the road, for what flies
  float size = 1;
  core::Color light;
  core::Color dust;                    // what the wheels of trucks throw up
  std::function<float(float)> height;  // of the rails, or of the far side of the road
};
void AddPassage(engine::Scene& scene, Passage passage);

std::span<const std::string_view> VehicleNames();
/// False for an unknown one.
bool RunsOnRails(std::string_view vehicle);
/// Assets by key.
std::vector<std::string> NeedsOfVehicles();

}  // namespace treadline
