#include "components/economy.h"
#include "components/purchases.h"
#include "components/registration_lists.h"
#include "components/shop.h"
#include "components/ui.h"
#include "components/unused.h"

namespace treadline {

/// Registers the types of currencies, rewards, purchases and their widgets. New ones can be added to any group.
void RegisterTradeComponents() {
  // Flags: ammunition, purchases and videos.
  Register<UnlockAllCamouflageRewardComponent, TargetPriceComponent, AllCamouflageUnlockedComponent, OutOfAmmoComponent,
           LowOnAmmoComponent, PurchaseTankComponent, PurchaseDoubleRewardComponent, PurchaseRepairRewardComponent,
           PurchaseSmokeSkillRefillComponent, PurchaseReviveComponent, InitiatePurchaseComponent,
           CanBePurchasedComponent, RewardedVideoSentComponent, ShopVideoRewardComponent, ShopOfferwallComponent,
           ConnectingToStoreComponent, OfferwallLoadingComponent>();
  // Flags: widgets and warnings.
  Register<DrawComponent, ButtonComponent, ClickedComponent, CanvasComponent, RemoveHPBarComponent,
           DisplayWarningComponent, LowOnAmmoWarningComponent, OutOfAmmoWarningComponent,
           NotEnoughFuelWarningComponent>();
  // Currencies, ammunition and fuel.
  Register<AmountComponent, RawAmountComponent, CurrencyTypeComponent, BulletTypeComponent, BulletEntityComponent,
           BulletImageAddressComponent, BulletImageRefComponent, SlotIndexComponent, ConversionRateComponent,
           AdRefillShotsComponent, FuelRefillDateComponent, PremiumCostComponent, SciencePointComponent>();
  // Rewards, and when they were claimed.
  Register<CurrencyRewardComponent, BulletRewardComponent, RewardPricePredictionComponent, LoginRewardComponent,
           SupplyDropWeightComponent, SupplyDropClaimedDateComponent, RewardClaimedDateComponent, PurchaseDateComponent,
           ClaimedOfferComponent, SmokeExchangeComponent, PremiumGainedBySourceComponent>();
  // Requests to buy something.
  Register<UpgradeValueComponent, PurchaseUpgradeComponent, PurchaseAllUpgradeComponent, PurchaseCamouflageComponent,
           PurchaseBulletComponent, FreeBulletPurchaseComponent, PurchaseCurrencyComponent, PurchaseShopItemComponent,
           PurchaseLoginRewardComponent, PurchaseAmmoRefillRewardComponent, PurchasePendingComponent,
           PurchaseStateComponent, PurchaseButtonUIStateComponent, RewardedVideoRequestComponent>();
  // Items of the shop.
  Register<ShopOrderComponent, ShopPriceComponent, ShopRewardComponent, ShopDiscountComponent,
           CalculatedDiscountPercentageComponent, DisplayedDiscountPercentageComponent, ShopItemDescriptionComponent,
           ShopFlagDescriptionComponent, ShopFlagSaveComponent, ShopItemFlagDescriptionLocalizationComponent,
           ShopItemFlagSaveLocalizationComponent, InAppIdComponent, InAppLocalizedPriceStringComponent>();
  // Videos that players watch for a reward.
  Register<VideoPlacementNameComponent, InGamePlacementNameComponent, PresenterComponent>();
  // Widgets.
  Register<ShowComponent, HideComponent, HPBarPositionComponent, WarningIconComponent, ShowErrorComponent,
           ShowErrorDurationComponent, ProgressComponent, TransitionDirectionComponent, TransitionDurationComponent,
           PendingFreeBulletPurchaseComponent>();
}

}  // namespace treadline
