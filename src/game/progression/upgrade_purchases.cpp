#include "components/level.h"
#include "components/records.h"
#include "components/shop.h"
#include "components/tanks.h"
#include "components/unit.h"
#include "data/database/database_world.h"
#include "data/database/upgrade_cache.h"
#include "data/player/player_records.h"
#include "data/player/player_world.h"
#include "ecs/hierarchy.h"
#include "ecs/system.h"
#include "game/common/core_entity_utility.h"
#include "game/common/holdings.h"
#include "game/progression/payment.h"
#include "messages/purchases.h"
#include "messages/saving.h"

// The garage makes a tank better: step by step, or all the way for gold.

namespace treadline {

namespace {

/// The step of this kind that is in force on the player's tank; a dead entity when there is none.
Entity FindSelectedStep(const Entity& tank, UpgradeTypeEnum kind) {
  Entity selected = Entity::Dummy;
  for (const Entity step : ecs::GetChildren(tank))
    if (HasUpgradeType(step) && GetUpgradeType(step).Value == kind && HasSelected(step)) selected = step;
  return selected;
}

}  // namespace

class PurchaseUpgradeSystem final : public ecs::ExecuteSystem {
 public:
  explicit PurchaseUpgradeSystem(Universe& universe)
      : ExecuteSystem(universe.SimulationWorld), playerWorld_(universe.PlayerWorld) {
    Steps()
        .EachBuffered(world.GetEntities().With<PurchaseUpgradeComponent>().WhenAdded<PurchaseStateComponent>(),
                      &PurchaseUpgradeSystem::OnAnswered)
        .EachBuffered(world.GetEntities().WhenAdded<PurchaseUpgradeComponent>(), &PurchaseUpgradeSystem::OnRequest);
  }

 private:
  void OnAnswered(Entity request) { RemovePurchaseState(request); }

  void OnRequest(Entity request) {
    const Entity step = GetPurchaseUpgrade(request).Value;
    if (!HasParentEntity(step)) return;
    const int64_t model = GetGUID(GetParentEntity(step).Parent).Value;
    const Entity tank = FindRecord(playerWorld_, DatabaseGUIDComponent{model});
    if (tank == Entity::Dummy) return;
    if (IsOwned(tank, GetGUID(step).Value)) return SetPurchaseState(request, {false});

    const CurrencyTypeEnum currency = GetCurrencyType(step).Value;
    const Entity holding = FindHolding(playerWorld_, currency);
    const int price = GetAmount(step).Value;
    if (!holding.IsAlive() || !Pay(request, holding, price)) return;

    const UpgradeTypeEnum kind = GetUpgradeType(step).Value;
    if (const Entity before = FindSelectedStep(tank, kind); before.IsAlive()) SetSelected(before, false);
    PlayerRecordUtility::UnlockUpgrade(tank, kind, GetGUID(step).Value);
    playerWorld_.Publish(DelayedTrySaveCommand{});
    world.Publish(PurchaseUpgradeSuccessful{kind, currency, price});
  }

  static bool IsOwned(const Entity& tank, int64_t step) {
    for (const Entity owned : ecs::GetChildren(tank))
      if (HasDatabaseGUID(owned) && GetDatabaseGUID(owned).GUID == step) return true;
    return false;
  }

  World playerWorld_;
};
SYSTEM(PurchaseUpgradeSystem)

class PurchaseAllUpgradeSystem final : public ecs::ExecuteSystem {
 public:
  explicit PurchaseAllUpgradeSystem(Universe& universe)
      : ExecuteSystem(universe.SimulationWorld), playerWorld_(universe.PlayerWorld) {
    const auto requests = [this] { return world.GetEntities().With<PurchaseAllUpgradeComponent>(); };
    Steps()
        .EachBuffered(requests().WhenAdded<PurchaseStateComponent>(), &PurchaseAllUpgradeSystem::OnAnswered)
        .EachBuffered(requests().WhenAdded<InitiatePurchaseComponent>(), &PurchaseAllUpgradeSystem::OnConfirmed);
  }

 private:
  void OnAnswered(Entity request) {
    SetInitiatePurchase(request, false);
    RemovePurchaseState(request);
  }

  void OnConfirmed(Entity request) {
    const PurchaseAllUpgradeComponent wanted = GetPurchaseAllUpgrade(request);
    const Entity gold = FindHolding(playerWorld_, CurrencyTypeEnum::Premium);
    if (!gold.IsAlive() || !Pay(request, gold, wanted.EaglePrice)) return;
    const int vehicle = HasShopOrder(wanted.dbTankEntity) ? GetShopOrder(wanted.dbTankEntity).Value : 0;
    world.Publish(PurchaseAllUpgradeSuccessful{vehicle, CurrencyTypeEnum::Premium, wanted.EaglePrice});
    for (const UpgradeTypeEnum kind : CoreEntityUtility::TankUpgradeTypes)
      UnlockRest(wanted.ppTankEntity, wanted.dbTankEntity, kind);
    playerWorld_.Publish(DelayedTrySaveCommand{});
  }

  void UnlockRest(const Entity& tank, const Entity& model, UpgradeTypeEnum kind) {
    const Entity current = FindSelectedStep(tank, kind);
    if (!current.IsAlive()) return LogError("This should never happen!");
    const TankUpgradeCache::Steps& steps = *model.Get<TankUpgradeCache>().GetEntityListByUpgradeType(kind);
    const int level = GetLevel(DatabaseWorld::GetEntityByGUID(GetDatabaseGUID(current).GUID)).Value;
    Entity last = current;
    for (size_t next = static_cast<size_t>(level) + 1; next < steps.size(); ++next) {
      SetSelected(last, false);
      last = PlayerRecordUtility::UnlockUpgrade(tank, kind, GetGUID(steps[next]).Value);
    }
  }

  World playerWorld_;
};
SYSTEM(PurchaseAllUpgradeSystem)

}  // namespace treadline
