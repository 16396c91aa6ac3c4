#pragma once

#include <cstdint>
#include <utility>

#include "components/prelude.h"
#include "ecs/hierarchy.h"
#include "engine/scene.h"

namespace treadline {

/// Makes living things of records: units, shells and effects with their scene objects, and sounds.
class EntityUtility {
 public:
  using Made = std::pair<Entity, Ref<Object>>;

  /// The owner counts only while it lives.
  static Made Instantiate(const World& world, int64_t guid, Vec3 position, Quat rotation = Quat(1, 0, 0, 0),
                          Entity owner = Entity::Dummy);

  /// Plays a sound at a place, at an entity, or everywhere. A dead entity when there is no such sound.
  static Entity PlayAudio(const World& world, int64_t audioId, Vec3 position);
  static Entity PlayAudio(const World& world, int64_t audioId, Entity source);
  static Entity PlayAudio(const World& world, int64_t audioId);

  static void SetChildParentRelationship(Entity child, Entity parent);

  /// Copies everything onto its target but the children.
  static ecs::EntityCopyWithTypeFilterReader& Reader();
  /// Gives an entity all components of a record but its children.
  static void CopyRecord(Entity record, Entity target);
};

}  // namespace treadline
