#include "data/database/upgrade_cache.h"

#include <algorithm>

#include "components/tanks.h"
#include "ecs/hierarchy.h"

namespace treadline {

/// Lists the upgrades of a tank by type, in order of level. Camouflages have no levels, so they aren't listed.
TankUpgradeCache::TankUpgradeCache(Entity tank) {
  UpgradesByType upgrades = *upgrades_;  // its initial value: an empty list for each type that has levels
  for (const Entity child : ecs::GetChildren(tank)) {
    const bool isUpgrade = HasUpgradeType(child) && HasLevel(child);
    if (!isUpgrade) continue;
    const auto list = upgrades.find(GetUpgradeType(child).Value);
    if (list != upgrades.end()) list->second.push_back(child);
  }
  const auto levelOf = [](Entity upgrade) { return GetLevel(upgrade).Value; };
  for (auto& [type, list] : upgrades) std::ranges::sort(list, {}, levelOf);
  upgrades_ = std::make_shared<UpgradesByType>(std::move(upgrades));
}

const std::vector<Entity>* TankUpgradeCache::GetEntityListByUpgradeType(UpgradeTypeEnum kind) const {
  const auto found = upgrades_->find(kind);
  return found == upgrades_->end() ? nullptr : &found->second;
}

Entity TankUpgradeCache::GetNextUpgrade(UpgradeTypeEnum kind, int currentLevel) const {
  const std::vector<Entity>* upgrades = GetEntityListByUpgradeType(kind);
  const size_t next = static_cast<size_t>(static_cast<int64_t>(currentLevel) + 1);
  return upgrades && next < upgrades->size() ? (*upgrades)[next] : Entity::Dummy;
}

std::pair<Entity, int> TankUpgradeCache::GetMaxUpgrade(UpgradeTypeEnum kind) const {
  const std::vector<Entity>* upgrades = GetEntityListByUpgradeType(kind);
  if (!upgrades) return {Entity::Dummy, -1};
  return {upgrades->empty() ? Entity() : upgrades->back(), static_cast<int>(upgrades->size()) - 1};
}

int TankUpgradeCache::GetMaxLevel(UpgradeTypeEnum kind) const {
  const std::vector<Entity>* upgrades = GetEntityListByUpgradeType(kind);
  return upgrades ? static_cast<int>(upgrades->size()) - 1 : 0;
}

int TankUpgradeCache::GetAllUpgradeCount() const {
  size_t count = 0;
  for (const auto& [type, list] : *upgrades_) count += list.size();
  return static_cast<int>(count);
}

}  // namespace treadline
