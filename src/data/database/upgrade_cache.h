#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "components/enums.h"
#include "components/prelude.h"

namespace treadline {

/// Stands on every tank of the database: its upgrades of each kind, step by step. Copies share the lists.
class TankUpgradeCache {
 public:
  using Steps = std::vector<Entity>;

  TankUpgradeCache() = default;
  explicit TankUpgradeCache(Entity tank);

  /// Null for a kind that has no steps, such as camouflages.
  const Steps* GetEntityListByUpgradeType(UpgradeTypeEnum kind) const;
  /// The step after this one; `Entity::Dummy` after the last. Before the first stands -1.
  Entity GetNextUpgrade(UpgradeTypeEnum kind, int currentLevel) const;
  /// The last step and its level.
  std::pair<Entity, int> GetMaxUpgrade(UpgradeTypeEnum kind) const;
  int GetMaxLevel(UpgradeTypeEnum kind) const;
  int GetAllUpgradeCount() const;

 private:
  struct Lists {
    Steps speed, reloadTime, hp;
  };
  std::shared_ptr<const Lists> lists_ = std::make_shared<Lists>();
};

}  // namespace treadline
