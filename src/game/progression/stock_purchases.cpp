#include <cmath>

#include "components/records.h"
#include "components/unit.h"
#include "ecs/system.h"
#include "game/progression/payment.h"
#include "messages/purchases.h"
#include "messages/saving.h"

// What is bought by the handful: shells for silver, and the other currencies for gold. The panel stays open, shows
// what the chosen sum would bring, and buys as often as the player likes.

namespace treadline {

namespace {

/// Works out what the chosen sum brings, and whether the player has it.
void ShowOffer(const Entity& request, const Entity& paying, const Entity& sold) {
  const int sum = GetRawAmount(request).Value;
  const float received = static_cast<float>(sum) * GetConversionRate(sold).Value;
  SetAmount(request, {static_cast<int>(std::nearbyint(received))});
  SetUpgradeValue(request, {static_cast<float>(sum)});
  SetCanBePurchased(request, GetAmount(paying).Value >= sum);
}

/// Exchanges the price for the goods; answers with the price, or -1 when the player is short of it.
int Exchange(const Entity& request, const Entity& paying, const Entity& bought) {
  const int price = static_cast<int>(GetUpgradeValue(request).Value);
  const bool isPaid = Pay(request, paying, price);
  if (isPaid) {
    SetAmount(bought, {GetAmount(bought).Value + GetAmount(request).Value});
    request.NotifyChanged<RawAmountComponent>();  // the next handful may be too dear
  }
  SetInitiatePurchase(request, false);
  return isPaid ? price : -1;
}

}  // namespace

class PurchaseBulletSystem final : public ecs::ExecuteSystem {
 public:
  explicit PurchaseBulletSystem(Universe& universe)
      : ExecuteSystem(universe.SimulationWorld), playerWorld_(universe.PlayerWorld) {
    const auto requests = [this] { return world.GetEntities().With<PurchaseBulletComponent>(); };
    Steps()
        .EachBuffered(requests().WhenAdded<PurchaseStateComponent>(), &PurchaseBulletSystem::OnAnswered)
        .EachBuffered(requests().WhenAdded<InitiatePurchaseComponent>(), &PurchaseBulletSystem::OnConfirmed)
        .EachBuffered(requests().WhenAdded<RawAmountComponent>().WhenChanged<RawAmountComponent>(),
                      &PurchaseBulletSystem::OnSumChanged);
  }

 private:
  void OnAnswered(Entity request) { RemovePurchaseState(request); }

  void OnConfirmed(Entity request) {
    const PurchaseBulletComponent wanted = GetPurchaseBullet(request);
    if (!wanted.ppBulletEntity.IsAlive() || !wanted.ppCurrencyEntity.IsAlive()) return;
    const bool isFree = HasFreeBulletPurchase(request);
    const int price = isFree ? 0 : Exchange(request, wanted.ppCurrencyEntity, wanted.ppBulletEntity);
    if (price < 0) return;
    if (isFree) Give(request, wanted.ppBulletEntity);
    playerWorld_.Publish(DelayedTrySaveCommand{});
    world.Publish(PurchaseBulletSuccessful{GetBulletType(wanted.ppBulletEntity).Value, GetAmount(request).Value,
                                           GetCurrencyType(wanted.ppCurrencyEntity).Value, price});
  }

  static void Give(const Entity& request, const Entity& shells) {
    SetAmount(shells, {GetAmount(shells).Value + GetAmount(request).Value});
    SetPurchaseState(request, {true});
    SetInitiatePurchase(request, false);
    SetDestroy(request, true);
  }

  void OnSumChanged(Entity request) {
    const PurchaseBulletComponent wanted = GetPurchaseBullet(request);
    if (!HasFreeBulletPurchase(request)) return ShowOffer(request, wanted.ppCurrencyEntity, wanted.dbBulletEntity);
    SetAmount(request, {GetFreeBulletPurchase(request).Value});
    SetUpgradeValue(request, {0});
    SetCanBePurchased(request, true);
  }

  World playerWorld_;
};
SYSTEM(PurchaseBulletSystem)

class PurchaseCurrencySystem final : public ecs::ExecuteSystem {
 public:
  explicit PurchaseCurrencySystem(Universe& universe)
      : ExecuteSystem(universe.SimulationWorld), playerWorld_(universe.PlayerWorld) {
    const auto requests = [this] { return world.GetEntities().With<PurchaseCurrencyComponent>(); };
    Steps()
        .EachBuffered(requests().WhenAdded<PurchaseStateComponent>(), &PurchaseCurrencySystem::OnAnswered)
        .EachBuffered(requests().WhenAdded<RawAmountComponent>().WhenChanged<RawAmountComponent>(),
                      &PurchaseCurrencySystem::OnSumChanged)
        .EachBuffered(requests().WhenAdded<InitiatePurchaseComponent>(), &PurchaseCurrencySystem::OnConfirmed);
  }

 private:
  void OnAnswered(Entity request) { RemovePurchaseState(request); }

  void OnSumChanged(Entity request) {
    const PurchaseCurrencyComponent wanted = GetPurchaseCurrency(request);
    ShowOffer(request, wanted.ppFromCurrencyEntity, wanted.dbConversionEntity);
  }

  void OnConfirmed(Entity request) {
    const PurchaseCurrencyComponent wanted = GetPurchaseCurrency(request);
    if (!wanted.ppFromCurrencyEntity.IsAlive() || !wanted.ppToCurrencyEntity.IsAlive()) return;
    const int price = Exchange(request, wanted.ppFromCurrencyEntity, wanted.ppToCurrencyEntity);
    if (price < 0) return;
    playerWorld_.Publish(DelayedTrySaveCommand{});
    world.Publish(PurchaseCurrencyConversionSuccessful{GetCurrencyType(wanted.ppToCurrencyEntity).Value,
                                                       GetAmount(request).Value,
                                                       GetCurrencyType(wanted.ppFromCurrencyEntity).Value, price});
  }

  World playerWorld_;
};
SYSTEM(PurchaseCurrencySystem)

}  // namespace treadline
