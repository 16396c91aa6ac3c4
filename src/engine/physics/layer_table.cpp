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

int LayerTable::Find(std::string_view name) const {
  const auto found = name.empty() ? names_.end() : std::ranges::find(names_, name);
  return found == names_.end() ? -1 : static_cast<int>(found - names_.begin());
}

}  // namespace engine
