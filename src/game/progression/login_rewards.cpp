#include <fmt/format.h>

#include <algorithm>

#include "components/economy.h"
#include "components/purchases.h"
#include "components/rewards.h"
#include "components/unit.h"
#include "data/database/database_world.h"
#include "data/player/player_records.h"
#include "data/player/player_world.h"
#include "ecs/requires_singleton.h"
#include "ecs/system.h"
#include "game/common/gifts.h"
#include "game/common/payment.h"
#include "game/common/player_xp.h"
#include "game/common/premium_sources.h"
#include "messages/purchases.h"
#include "messages/saving.h"

// One reward a day (UTC), seven in a row; a day after the last one the row begins anew. A day missed costs nothing.

namespace treadline {

namespace {

constexpr int64_t Day = 24 * 3600 * DateTime::TicksPerSecond;

}  // namespace

/// Knows which rewards were taken, and when the next one is due.
class LoginRewardSystem final : public ecs::ExecuteSystem {
 public:
  explicit LoginRewardSystem(Universe& universe)
      : ExecuteSystem(universe.AppWorld),
        claims_(
            universe.PlayerWorld.GetEntities().With<LoginRewardComponent>().With<RewardClaimedDateComponent>().AsSet()),
        rewards_(DatabaseWorld::GetWorld().GetEntities().With<LoginRewardComponent>().AsSet()),
        player_(*this, universe.PlayerWorld) {
    Steps().Signal<UpdateLoginRewardCommand>(&LoginRewardSystem::Tell);
  }

 private:
  void OnUpdate() override {
    if (!holder_.IsAlive()) {
      holder_ = world.CreateEntity();
      Tell();
    }
    ExecuteSystem::OnUpdate();
    // The player may stay in the garage over midnight, or has just claimed.
    if (!holder_.Get<LoginRewardData>().CanClaimDailyReward && PlayerRecordUtility::UtcNow().ticks >= due_) Tell();
  }

  void Tell() { holder_.Set(Look()); }

  LoginRewardData Look() {
    const int64_t now = PlayerRecordUtility::UtcNow().ticks;
    int64_t last = 0;
    for (const Entity claim : claims_) {
      // A date further ahead comes from a clock that was set back since.
      if (GetRewardClaimedDate(claim).Value.ticks > now) SetRewardClaimedDate(claim, {DateTime::Utc(now)});
      last = std::max(last, GetRewardClaimedDate(claim).Value.ticks);
    }
    const bool isRowFull = claims_.Count() >= rewards_.Count();
    due_ = claims_.IsEmpty() ? 0 : isRowFull ? last + Day : (last / Day + 1) * Day;
    LoginRewardData data;
    data.CanClaimDailyReward = now >= due_;
    if (isRowFull && data.CanClaimDailyReward)
      for (const Entity claim : claims_.Buffered()) claim.Dispose();
    for (const Entity claim : claims_)
      data.ClaimedRewards.push_back({claim, GetLoginReward(claim).Day, GetRewardClaimedDate(claim).Value});
    std::ranges::sort(data.ClaimedRewards, {}, &LoginRewardData::Claim::Day);
    return data;
  }

  ecs::EntitySet claims_, rewards_;
  ecs::RequiresSingleton<PlayerComponent> player_;
  Entity holder_;
  int64_t due_ = 0;
};
SYSTEM(LoginRewardSystem)

class PurchaseLoginRewardSystem final : public ecs::ExecuteSystem {
 public:
  explicit PurchaseLoginRewardSystem(Universe& universe)
      : ExecuteSystem(universe.SimulationWorld), playerWorld_(universe.PlayerWorld), due_(*this, universe.AppWorld) {
    Steps().EachBuffered(
        world.GetEntities().WhenAdded<PurchaseLoginRewardComponent>().Without<PurchaseStateComponent>(),
        &PurchaseLoginRewardSystem::OnRequest);
  }

 private:
  void OnRequest(Entity request) { SetPurchaseState(request, {Claim(GetPurchaseLoginReward(request).Value)}); }

  bool Claim(int day) {
    LoginRewardData& data = due_.GetEntity().Get<LoginRewardData>();
    if (!data.CanClaimDailyReward || day != static_cast<int>(data.ClaimedRewards.size())) return false;
    const Entity reward = FindRecord(DatabaseWorld::GetWorld(), LoginRewardComponent{day});
    const auto [holding, amount, kind] = FindGift(playerWorld_, reward);
    if (!holding.IsAlive()) {
      const std::string_view what = HasBulletReward(reward) ? "bullet" : "currency";
      Log(fmt::format("Missing {} entity with type: {}", what, kind));
      return false;
    }
    const Entity player = FindPlayer(playerWorld_);
    data.CanClaimDailyReward = false;  // a second request of this frame comes too late
    PlayerRecordUtility::CreateLoginReward(player, day);
    AddTo(holding, amount);
    if (HasCurrencyReward(reward) && GetCurrencyReward(reward).CurrencyType == CurrencyTypeEnum::Premium)
      PremiumSourceTracker::Add(player, PremiumSourceTracker::Play, amount);
    playerWorld_.Publish(TrySaveCommand{});
    return true;
  }

  World playerWorld_;
  ecs::RequiresSingleton<LoginRewardData> due_;
};
SYSTEM(PurchaseLoginRewardSystem)

}  // namespace treadline
