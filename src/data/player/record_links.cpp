#include <unordered_map>

#include "components/combat.h"
#include "components/level.h"
#include "components/records.h"
#include "components/tanks.h"
#include "components/unit.h"
#include "data/database/database_world.h"
#include "data/database/entity_utility.h"
#include "data/player/player_world.h"
#include "ecs/system.h"

// A save knows records by number. Once they are read, they find each other and what they stand for.

namespace treadline {

class AssignPlayerRecordParentEntitySystem final : public ecs::EntityReactiveSystem {
 public:
  explicit AssignPlayerRecordParentEntitySystem(World& owner)
      : EntityReactiveSystem(owner.GetEntities().WhenAdded<ParentGUIDComponent>().AsSet()) {}

 private:
  void PreUpdate() override {
    world.Each<GUIDComponent>(
        [this](Entity record, const GUIDComponent& guid) { records_.emplace(guid.Value, record); });
  }
  void OnEntity(Entity record) override {
    const auto parent = records_.find(GetParentGUID(record).Value);
    if (parent != records_.end() && !IsBelow(parent->second, record))
      EntityUtility::SetChildParentRelationship(record, parent->second);
  }
  void PostUpdate() override { records_.clear(); }

  /// A damaged save may lead in a circle.
  static bool IsBelow(Entity record, Entity above) {
    while (record != above && HasParentEntity(record)) record = GetParentEntity(record).Parent;
    return record == above;
  }

  std::unordered_map<int64_t, Entity> records_;
};
SYSTEM(AssignPlayerRecordParentEntitySystem)

/// Camouflages are saved by their own number, not by that of the database.
class AssignDatabaseEntitiesSystem final : public ecs::EntityReactiveSystem {
 public:
  explicit AssignDatabaseEntitiesSystem(World& owner)
      : EntityReactiveSystem(owner.GetEntities().WhenAdded<CamouflageIdComponent>().AsSet()) {}

 private:
  void OnEntity(Entity record) override {
    const Entity camouflage = FindRecord(DatabaseWorld::GetWorld(), GetCamouflageId(record));
    if (camouflage == Entity::Dummy) return;
    SetDatabaseGUID(record, {GetGUID(camouflage).Value});
    SetProtectAgainstBombs(record, HasProtectAgainstBombs(camouflage));
  }
};
SYSTEM(AssignDatabaseEntitiesSystem)

class AssignDatabaseEntitySystem final : public ecs::EntityReactiveSystem {
 public:
  explicit AssignDatabaseEntitySystem(World& owner)
      : EntityReactiveSystem(owner.GetEntities().WhenAdded<DatabaseGUIDComponent>().AsSet()) {}

 private:
  void OnEntity(Entity record) override {
    const Entity model = DatabaseWorld::GetEntityByGUID(GetDatabaseGUID(record).GUID);
    SetDatabaseEntity(record, {model});
    if (HasCampaignType(model)) SetCampaignType(record, GetCampaignType(model));
  }
};
SYSTEM(AssignDatabaseEntitySystem)

/// Notes the chosen tanks as soon as there is a player, and each later choice at once.
class BuildPlayerWorldCacheSystem final : public ecs::EntityReactiveSystem {
 public:
  explicit BuildPlayerWorldCacheSystem(World& owner)
      : EntityReactiveSystem(owner.GetEntities().WhenAdded<PlayerComponent>().AsSet()),
        chosen_(owner.GetEntities().With<SelectedComponent>().With<TankComponent>().AsSet()) {
    Keep(world.SubscribeEntityComponentAdded<SelectedComponent>(
        [this](Entity record, const SelectedComponent&) { Note(record); }));
    Keep(world.SubscribeEntityComponentAdded<CampaignTypeComponent>(
        [this](Entity record, const CampaignTypeComponent&) { Note(record); }));
  }

 private:
  void OnEntity(Entity) override {
    for (const Entity tank : chosen_) Note(tank);
  }
  void Note(Entity record) {
    if (HasSelected(record) && HasTank(record) && HasCampaignType(record))
      world.Get<PlayerWorldCache>().SelectedTank[GetCampaignType(record).Value] = record;
  }
  ecs::EntitySet chosen_;
};
SYSTEM(BuildPlayerWorldCacheSystem)

}  // namespace treadline
