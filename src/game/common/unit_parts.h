#pragma once

#include "components/motion.h"

namespace treadline {

// What stands behind a unit's components; null while there is none.

/// Its object in the scene.
inline Object* ObjectOf(Entity unit) {
  const auto* transform = unit.TryGet<TransformComponent>();
  return transform ? transform->Value.Get() : nullptr;
}

/// Its body; of a tank, the hull.
inline Body* BodyOf(Entity unit) {
  const auto* body = unit.TryGet<Rigidbody2DComponent>();
  return body ? body->Value.Get() : nullptr;
}

/// A part that a unit remembers, when it has one that is still there.
template <class Part>
Part* PartOf(Entity unit) {
  const auto* part = unit.TryGet<Part>();
  return part ? part->Get() : nullptr;
}

}  // namespace treadline
