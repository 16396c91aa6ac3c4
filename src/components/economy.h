#pragma once

#include "components/date_time.h"
#include "components/enums.h"
#include "components/file_reference.h"
#include "components/prelude.h"

namespace treadline {

/// How many or how much: holdings, prices, rewards.
struct AmountComponent {
  int Value;
};
COMPONENT(Amount, Value)
SAVED(Amount)

/// How much of the paying currency the player offers.
struct RawAmountComponent {
  int Value;
};
COMPONENT(RawAmount, Value)

/// The kind of a currency.
struct CurrencyTypeComponent {
  CurrencyTypeEnum Value;
};
COMPONENT(CurrencyType, Value)
SAVED(CurrencyType)

/// The kind of a shell.
struct BulletTypeComponent {
  BulletTypeEnum Value;
};
COMPONENT(BulletType, Value)
SAVED(BulletType)

/// The player's record of the shells that are loaded.
struct BulletEntityComponent {
  Entity Value;
};
COMPONENT(BulletEntity, Value)

/// The pictures of a kind of shell.
struct BulletImageAddressComponent {
  SharedText AtlasGUID, On, Off, Mini;
};
COMPONENT(BulletImageAddress, AtlasGUID, On, Off, Mini)
SAVED(BulletImageAddress)

/// The authored files of the pictures of a kind of shell.
struct BulletImageRefComponent {
  FileReference On, Off, Mini;
};
COMPONENT(BulletImageRef, On, Off, Mini)
SAVED(BulletImageRef)

/// The ammunition slot: 0 is loaded, 1 waits, below 0 is in none.
struct SlotIndexComponent {
  int Value;
};
COMPONENT(SlotIndex, Value)

/// What one unit of the paying currency buys.
struct ConversionRateComponent {
  float Value;
};
COMPONENT(ConversionRate, Value)
SAVED(ConversionRate)

/// Shots that a watched video refills.
struct AdRefillShotsComponent {
  int Value;
};
COMPONENT(AdRefillShots, Value)
SAVED(AdRefillShots)

/// When the next fuel comes, in ticks.
struct FuelRefillDateComponent {
  int64_t Value;
};
COMPONENT(FuelRefillDate, Value)
SAVED(FuelRefillDate)

/// Gold for a revive.
struct PremiumCostComponent {
  int Value;
};
COMPONENT(PremiumCost, Value)
SAVED(PremiumCost)

/// Science points; kept for old data.
struct SciencePointComponent {
  int Value;
};
COMPONENT(SciencePoint, Value)
SAVED(SciencePoint)

/// A reward in a currency.
struct CurrencyRewardComponent {
  CurrencyTypeEnum CurrencyType;
  int Amount;
};
COMPONENT(CurrencyReward, CurrencyType, Amount)
SAVED(CurrencyReward)

/// A reward in shells.
struct BulletRewardComponent {
  BulletTypeEnum BulletType;
  int Amount;
};
COMPONENT(BulletReward, BulletType, Amount)
SAVED(BulletReward)

/// A reward of all camouflages.
FLAG(UnlockAllCamouflageReward)
SAVED(UnlockAllCamouflageReward)

/// What a reward is worth.
struct RewardPricePredictionComponent {
  float EaglePrice, RealPrice;
};
COMPONENT(RewardPricePrediction, EaglePrice, RealPrice)
SAVED(RewardPricePrediction)

/// The price to compare with.
FLAG(TargetPrice)
SAVED(TargetPrice)

/// Day of the login reward.
struct LoginRewardComponent {
  int Day;
};
COMPONENT(LoginReward, Day)
SAVED(LoginReward)

/// How likely the supply drop holds this.
struct SupplyDropWeightComponent {
  int Value;
};
COMPONENT(SupplyDropWeight, Value)
SAVED(SupplyDropWeight)

/// When the last supply drop was opened.
struct SupplyDropClaimedDateComponent {
  DateTime Value;
};
COMPONENT(SupplyDropClaimedDate, Value)
SAVED(SupplyDropClaimedDate)

/// When the reward was taken.
struct RewardClaimedDateComponent {
  DateTime Value;
};
COMPONENT(RewardClaimedDate, Value)
SAVED(RewardClaimedDate)

/// When it was bought or given.
struct PurchaseDateComponent {
  DateTime Value;
};
COMPONENT(PurchaseDate, Value)
SAVED(PurchaseDate)

/// An offer of the shop that was taken.
struct ClaimedOfferComponent {
  OfferTypeEnum OfferType;
  int64_t ShopItemGUID;
  DateTime ClaimedDate;
};
COMPONENT(ClaimedOffer, OfferType, ShopItemGUID, ClaimedDate)
SAVED(ClaimedOffer)

/// Smoke shells that were bought back, and the silver paid for them.
struct SmokeExchangeComponent {
  int Smoke, Silver;
};
COMPONENT(SmokeExchange, Smoke, Silver)
SAVED(SmokeExchange)

/// All gold ever gained, by source.
struct PremiumGainedBySourceComponent {
  int FromPurchase, FromPlay, FromRewarded, FromOfferwall, FromLevelUp;
};
COMPONENT(PremiumGainedBySource, FromPurchase, FromPlay, FromRewarded, FromOfferwall, FromLevelUp)
SAVED(PremiumGainedBySource)

/// How much the slider of a purchase stands at.
struct UpgradeValueComponent {
  float Value;
};
COMPONENT(UpgradeValue, Value)
SAVED(UpgradeValue)

/// The player owns every camouflage.
FLAG(AllCamouflageUnlocked)
SAVED(AllCamouflageUnlocked)

/// No shot left that could be paid.
FLAG(OutOfAmmo)
SAVED(OutOfAmmo)

/// Few shots left.
FLAG(LowOnAmmo)
SAVED(LowOnAmmo)

}  // namespace treadline
