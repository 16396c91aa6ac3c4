#include "game/common/fuel.h"

#include <fmt/format.h>

#include <algorithm>

#include "components/economy.h"
#include "components/level.h"
#include "components/records.h"
#include "components/tanks.h"
#include "game/common/holdings.h"
#include "game/common/payment.h"
#include "game/common/player_tank.h"

namespace treadline {

using namespace FuelConstants;

bool FuelUtility::IsFuelFreeLevel(CampaignTypeEnum campaign, int level) {
  return campaign == CampaignTypeEnum::Ardennek && level == 0;
}

int FuelUtility::GetFuelCost(Entity databaseTank) {
  return HasFuelCost(databaseTank) ? databaseTank.Get<FuelCostComponent>().Value : FUEL_COST_MEDIUM;
}

int FuelUtility::GetDefaultFuelCost(int shopOrder, int lastShopOrder) {
  if (shopOrder < 2) return FUEL_COST_SMALL;
  return shopOrder == lastShopOrder ? FUEL_COST_LARGE : FUEL_COST_MEDIUM;
}

int FuelUtility::GetFuelAmount(const World& playerWorld) {
  const Entity fuel = FindHolding(playerWorld, CurrencyTypeEnum::Fuel);
  return HasAmount(fuel) ? GetAmount(fuel).Value : 0;
}

void FuelUtility::SpendFuel(const World& playerWorld, int cost) {
  TakeFrom(FindHolding(playerWorld, CurrencyTypeEnum::Fuel), std::min(cost, GetFuelAmount(playerWorld)));
}

void FuelUtility::AddFuel(const World& playerWorld, int amount) {
  AddTo(FindHolding(playerWorld, CurrencyTypeEnum::Fuel), amount);
}

int64_t FuelUtility::GetFullRefillDateTicks(int amount, int64_t refillDate) {
  return refillDate + RefillIntervalTicks * (MAX_FUEL - 1 - amount);
}

int FuelUtility::GetRefillCountdownSeconds(int64_t refillDate, int64_t now) {
  const int64_t left = std::max<int64_t>(refillDate - now, 0);
  return static_cast<int>((left + DateTime::TicksPerSecond - 1) / DateTime::TicksPerSecond);
}

std::string FuelUtility::FormatRefillCountdown(int seconds) {
  return fmt::format("{:02}:{:02}", seconds / 60, seconds % 60);
}

/// Fuel cost of the current level with the selected tank. Empty if the level is free, or without a level or a tank.
std::optional<int> FuelRunUtility::TryGetRunFuelCost(const Universe& universe) {
  const auto levels = universe.SimulationWorld.GetEntities().With<LevelIndexComponent>().AsSet();
  if (levels.IsEmpty() || !HasCampaignType(levels.GetFirstEntity())) return {};
  const Entity level = levels.GetFirstEntity();
  const CampaignTypeEnum campaign = GetCampaignType(level).Value;
  if (FuelUtility::IsFuelFreeLevel(campaign, GetLevelIndex(level).Value)) return {};
  const Entity tank = FindSelectedTank(universe.PlayerWorld, campaign);
  if (!HasDatabaseEntity(tank)) return {};  // no tank is selected
  return FuelUtility::GetFuelCost(GetDatabaseEntity(tank).Value);
}

}  // namespace treadline
