#include "game/common/holdings.h"

#include "components/economy.h"

namespace treadline {

namespace {

template <class Kind, class Value>
Entity Find(const World& playerWorld, Value wanted) {
  if (!playerWorld) return Entity::Dummy;
  for (const Entity record : playerWorld.GetEntities().With<Kind>().template With<AmountComponent>().AsSet()) {
    if (record.Get<Kind>().Value == wanted) return record;
  }
  return Entity::Dummy;
}

}  // namespace

Entity FindHolding(const World& playerWorld, CurrencyTypeEnum currency) {
  return Find<CurrencyTypeComponent>(playerWorld, currency);
}
Entity FindShells(const World& playerWorld, BulletTypeEnum type) {
  return Find<BulletTypeComponent>(playerWorld, type);
}

}  // namespace treadline
