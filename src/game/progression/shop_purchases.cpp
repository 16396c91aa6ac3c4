#include <string>

#include "components/app.h"
#include "components/records.h"
#include "components/saving.h"
#include "components/shop.h"
#include "components/unit.h"
#include "data/database/database_world.h"
#include "data/player/player_records.h"
#include "ecs/system.h"
#include "game/common/holdings.h"
#include "game/common/player_xp.h"
#include "game/common/premium_sources.h"
#include "game/progression/payment.h"
#include "messages/purchases.h"
#include "messages/saving.h"

// The shop's items are paid in the game's money, or by watching a video to its end.

namespace treadline {

class PurchaseShopItemSystem final : public ecs::ExecuteSystem {
 public:
  explicit PurchaseShopItemSystem(Universe& universe)
      : ExecuteSystem(universe.SimulationWorld), playerWorld_(universe.PlayerWorld) {
    Steps()
        .EachBuffered(world.GetEntities().WhenAdded<PurchaseShopItemComponent>().Without<PurchaseStateComponent>(),
                      &PurchaseShopItemSystem::OnRequest)
        .EachBuffered(world.GetEntities().With<PurchaseShopItemComponent>().WhenAdded<PurchaseStateComponent>(),
                      &PurchaseShopItemSystem::OnAnswered);
  }

 private:
  void OnRequest(Entity request) {
    const Entity item = GetPurchaseShopItem(request).Value;
    if (!HasShopPrice(item)) return SetPurchasePending(request, {item});  // the video answers
    const ShopPriceComponent price = GetShopPrice(item);
    const Entity holding = FindHolding(playerWorld_, price.Type);
    if (!holding.IsAlive()) return SetPurchaseState(request, {false});
    if (Pay(request, holding, price.Amount))
      world.Publish(PurchaseShopItemSuccessful{std::to_string(GetGUID(item).Value), price.Type, price.Amount});
  }

  void OnAnswered(Entity request) {
    SetDestroy(request, true);
    if (!GetPurchaseState(request).IsSuccess) return;
    Give(GetPurchaseShopItem(request).Value);
    playerWorld_.Publish(TrySaveCommand{});
  }

  void Give(const Entity& item) {
    const ShopRewardComponent reward = GetShopReward(item);
    const Entity holding = FindHolding(playerWorld_, reward.Type);
    if (!holding.IsAlive()) return;
    SetAmount(holding, {GetAmount(holding).Value + reward.Amount});
    if (reward.Type == CurrencyTypeEnum::Premium && HasShopVideoReward(item))
      PremiumSourceTracker::Add(FindPlayer(playerWorld_), PremiumSourceTracker::Rewarded, reward.Amount);
  }

  World playerWorld_;
};
SYSTEM(PurchaseShopItemSystem)

/// Marks what the player can afford, as soon as the progress was read.
class SetPurchasableStateSystem final : public ecs::ExecuteSystem {
 public:
  explicit SetPurchasableStateSystem(World& owner) : ExecuteSystem(owner) {
    Steps().Any(world.GetEntities().WhenAdded<DeserializeComponent>(), &SetPurchasableStateSystem::OnLoaded);
  }

 private:
  void OnLoaded() {
    DatabaseWorld::GetWorld().Each<ShopPriceComponent>([this](Entity item, const ShopPriceComponent& price) {
      const Entity holding = FindHolding(world, price.Type);
      if (holding.IsAlive()) SetCanBePurchased(item, GetAmount(holding).Value >= price.Amount);
    });
  }
};
SYSTEM(SetPurchasableStateSystem)

}  // namespace treadline
