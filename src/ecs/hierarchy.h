#pragma once

#include <memory>
#include <vector>

#include "ecs/world.h"

namespace ecs {

/// The children of an entity in the order in which they came; a new one takes the place that was freed last.
class ChildSet {
 public:
  void Add(Entity child);
  void Remove(Entity child);
  std::vector<Entity> InOrder() const;

 private:
  std::vector<Entity> places_;
  std::vector<size_t> free_;
};

/// All copies of a `Children` share one set.
struct Children {
  std::shared_ptr<ChildSet> Value;
};
struct Parent {
  Entity Value;
};

/// Children go with their parent. A child that is given to another parent stays with the first one as well.
void SetAsChildOf(Entity child, Entity parent);
inline void SetAsParentOf(Entity parent, Entity child) { SetAsChildOf(child, parent); }
void RemoveFromChildrenOf(Entity child, Entity parent);
inline void RemoveFromParentsOf(Entity parent, Entity child) { RemoveFromChildrenOf(child, parent); }
std::vector<Entity> GetChildren(Entity entity);

/// Copies what it reads onto `Target`: all components but `Types`, or only those when `ExpectedResult` is false.
/// `entity.ReadAllComponents(reader)` does the copying.
class EntityCopyWithTypeFilterReader final : public ComponentReader {
 public:
  Entity Target;
  std::vector<const ComponentInfo*> Types;
  bool ExpectedResult = true;
  void OnRead(const ComponentInfo& info, void* value, Entity owner) override;
};

}  // namespace ecs
