#pragma once

#include <cmath>

#include "components/enemies.h"
#include "components/health.h"
#include "components/motion.h"
#include "components/prelude.h"
#include "components/unit.h"

namespace treadline {

/// The living tanks, guns and bunkers of the enemy: what another of their tanks can't drive through.
class StandingEnemies {
 public:
  static constexpr float LengthOfTank = 7.8f;

  explicit StandingEnemies(const World& level)
      : all_(level.GetEntities()
                 .With<EnemyTypeComponent>()
                 .With<PositionComponent>()
                 .Without<DeadComponent>()
                 .Without<DestroyComponent>()
                 .AsSet()) {}

  /// Calls it with the place of each.
  template <class Visit>
  void ForEach(const Visit& visit) const {
    for (const Entity enemy : all_)
      if (IsSolid(GetEnemyType(enemy).Value)) visit(enemy, Vec2(GetPosition(enemy).Value));
  }

  /// Whether it would drive onto another one that way (+1: to the right). A gun on a floor above it is not in its way.
  bool IsBefore(Entity tank, float way) const {
    constexpr float Storey = 4.5f;
    const Vec2 own(GetPosition(tank).Value);
    bool isNear = false;
    ForEach([&](Entity other, Vec2 place) {
      const float between = (place.x - own.x) * way;
      isNear |= !(other == tank) && between > 0 && between < LengthOfTank && std::abs(place.y - own.y) < Storey;
    });
    return isNear;
  }

 private:
  static bool IsSolid(EnemyTypeEnum type) {
    return type == EnemyTypeEnum::Tank || type == EnemyTypeEnum::Cannon || type == EnemyTypeEnum::Bunker;
  }
  ecs::EntitySet all_;
};

}  // namespace treadline
