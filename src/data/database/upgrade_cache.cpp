#include "data/database/upgrade_cache.h"

#include <algorithm>

#include "components/tanks.h"
#include "ecs/hierarchy.h"

namespace treadline {

/// Lists the upgrades of a tank by type, in order of level.
TankUpgradeCache::TankUpgradeCache(Entity tank) {
  Lists lists;
  for (const Entity child : ecs::GetChildren(tank)) {
    if (!HasUpgradeType(child) || !HasLevel(child)) continue;
    switch (GetUpgradeType(child).Value) {
      case UpgradeTypeEnum::Speed:
        lists.speed.push_back(child);
        break;
      case UpgradeTypeEnum::ReloadTime:
        lists.reloadTime.push_back(child);
        break;
      case UpgradeTypeEnum::HP:
        lists.hp.push_back(child);
        break;
      case UpgradeTypeEnum::Camouflage:
        break;  // has no levels
    }
  }
  for (Steps* steps : {&lists.speed, &lists.reloadTime, &lists.hp})
    std::ranges::sort(*steps, {}, [](Entity step) { return GetLevel(step).Value; });
  lists_ = std::make_shared<Lists>(std::move(lists));
}

const TankUpgradeCache::Steps* TankUpgradeCache::GetEntityListByUpgradeType(UpgradeTypeEnum kind) const {
  switch (kind) {
    case UpgradeTypeEnum::Speed:
      return &lists_->speed;
    case UpgradeTypeEnum::ReloadTime:
      return &lists_->reloadTime;
    case UpgradeTypeEnum::HP:
      return &lists_->hp;
    default:
      return nullptr;
  }
}

Entity TankUpgradeCache::GetNextUpgrade(UpgradeTypeEnum kind, int currentLevel) const {
  const Steps* steps = GetEntityListByUpgradeType(kind);
  const size_t next = static_cast<size_t>(static_cast<int64_t>(currentLevel) + 1);
  return steps && next < steps->size() ? (*steps)[next] : Entity::Dummy;
}

std::pair<Entity, int> TankUpgradeCache::GetMaxUpgrade(UpgradeTypeEnum kind) const {
  const Steps* steps = GetEntityListByUpgradeType(kind);
  if (!steps) return {Entity::Dummy, -1};
  return {steps->empty() ? Entity() : steps->back(), static_cast<int>(steps->size()) - 1};
}

int TankUpgradeCache::GetMaxLevel(UpgradeTypeEnum kind) const {
  const Steps* steps = GetEntityListByUpgradeType(kind);
  return steps ? static_cast<int>(steps->size()) - 1 : 0;
}

int TankUpgradeCache::GetAllUpgradeCount() const {
  return static_cast<int>(lists_->speed.size() + lists_->reloadTime.size() + lists_->hp.size());
}

}  // namespace treadline
