#pragma once

#include <cmath>
#include <memory>
#include <vector>

#include "engine/drawables.h"
#include "toolbox/forward.h"

namespace toolbox {

/// Draws its object in the order that its depth asks for, and what hangs on it one step behind.
struct Sorting final : Component {
  int SortingOrder = 0;
  /// What lies farther away is drawn earlier. Halves go to the even number.
  static int SortingOrderFromZ(float z) { return -static_cast<int>(std::nearbyint(z)) - 10; }
  void Created() override;
};

/// Draws its object so many steps in front of a sorted one: the nearest above, unless it is named.
struct SortingBasedOnParent final : Component {
  explicit SortingBasedOnParent(int additional = 0, Ref<Sorting> parent = {})
      : ParentSorting(std::move(parent)), AdditionalSortingOrder(additional) {}
  Ref<Sorting> ParentSorting;
  int AdditionalSortingOrder;
  void Started() override;
};

/// Gives one mesh a colour of its own.
struct MeshColor final : Component {
  explicit MeshColor(engine::Color color) : Color(color) {}
  engine::Color Color;
  void Created() override;
};

/// Turns every flat picture of the active scene into a mesh that looks the same.
struct RuntimeMeshConverter final : Component {
  void Started() override;
};

/// Pictures that cameras draw into, to be used again: the last one that came back goes out first.
class RenderTexturePool {
 public:
  explicit RenderTexturePool(int width = 900, int height = 352) : width_(width), height_(height) {}
  std::shared_ptr<DrawTarget> Get();
  void Release(std::shared_ptr<DrawTarget> texture) { texturePool_.push_back(std::move(texture)); }
  void Dispose() { texturePool_.clear(); }

 private:
  int width_, height_;
  std::vector<std::shared_ptr<DrawTarget>> texturePool_;
};

}  // namespace toolbox
