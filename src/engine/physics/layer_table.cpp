#include "engine/layer_table.h"

#include <algorithm>

namespace engine {

void LayerTable::Set(std::span<const LayerRow> rows) {
  meets_.fill(0);
  for (const LayerRow& row : rows) {
    names_[row.layer & 31] = row.name;
    for (int other = 0; other < 32; ++other)
      if (row.meets & LayerBit(other)) SetMeets(row.layer, other, true);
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

}  // namespace engine
