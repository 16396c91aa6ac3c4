#include "engine/layers.h"

namespace engine {

namespace {

struct Layer {
  int number;
  std::string_view name;
  std::array<int, 12> meets;  // ends with 0, which meets nothing
};

constexpr Layer Layers[] = {
    {5, "UI", {}},
    {8, "friendly hull", {10, 11, 12, 14, 16, 17, 18, 21}},
    {9, "wheel", {10, 11, 12, 17, 18}},
    {10, "bridge deck", {8, 9, 12, 13, 15, 16, 20, 21}},
    {11, "Ground", {8, 9, 12, 13, 15, 16, 20, 21}},
    {12, "enemy hull, barrier, prop", {8, 9, 10, 11, 12, 16, 17, 18, 20}},
    {13, "debris", {10, 11, 17}},
    {14, "trigger for the player", {8}},
    {15, "pickup, solid part", {10, 11, 20, 21}},
    {16, "falling bomb", {8, 10, 11, 12}},
    {17, "swaying scenery, wheat", {8, 9, 12, 13}},
    {18, "hard plate", {8, 9, 12, 20, 21}},
    {20, "player's shells", {10, 11, 12, 15, 18, 22}},
    {21, "all other shells", {8, 10, 11, 15, 18, 22}},
    {22, "shell stop", {20, 21}},
};

}  // namespace

LayerTable::LayerTable() {
  for (const Layer& layer : Layers) {
    for (const int other : layer.meets) {
      if (other != 0) meets_[layer.number] |= LayerBit(other);
    }
  }
}

void LayerTable::SetMeets(int a, int b, bool meets) {
  const auto set = [&](int layer, int other) {
    if (meets) {
      meets_[layer & 31] |= LayerBit(other);
    } else {
      meets_[layer & 31] &= ~LayerBit(other);
    }
  };
  set(a, b);
  set(b, a);
}

int LayerTable::Find(std::string_view name) {
  for (const Layer& layer : Layers) {
    if (layer.name == name) return layer.number;
  }
  return -1;
}

std::string_view LayerTable::Name(int number) {
  for (const Layer& layer : Layers) {
    if (layer.number == number) return layer.name;
  }
  return {};
}

}  // namespace engine
