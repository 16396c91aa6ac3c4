#pragma once

#include <array>
#include <string_view>

#include "engine/forward.h"

namespace engine {

/// Who may touch whom: a name and a mask for each of the 32 layers.
class LayerTable {
 public:
  LayerTable();
  void SetMeets(int a, int b, bool meets);
  LayerMask Meets(int layer) const { return meets_[layer & 31]; }
  bool DoMeet(int a, int b) const { return (Meets(a) & LayerBit(b)) != 0; }
  static int Find(std::string_view name);
  static std::string_view Name(int layer);

 private:
  std::array<LayerMask, 32> meets_{};
};

}  // namespace engine
