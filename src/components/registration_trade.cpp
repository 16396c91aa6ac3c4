#include "components/economy.h"
#include "components/purchases.h"
#include "components/registration_lists.h"
#include "components/shop.h"
#include "components/ui.h"

namespace treadline {

void RegisterTradeComponents() {
  Register<UnlockAllCamouflageRewardComponent, TargetPriceComponent, AllCamouflageUnlockedComponent, OutOfAmmoComponent,
           LowOnAmmoComponent, PurchaseTankComponent, PurchaseDoubleRewardComponent, PurchaseRepairRewardComponent,
           PurchaseSmokeSkillRefillComponent, PurchaseReviveComponent, InitiatePurchaseComponent,
           CanBePurchasedComponent, RewardedVideoSentComponent, ShopVideoRewardComponent, ShopOfferwallComponent,
           ConnectingToStoreComponent, OfferwallLoadingComponent, DrawComponent, ButtonComponent, ClickedComponent,
           CanvasComponent, RemoveHPBarComponent, DisplayWarningComponent, LowOnAmmoWarningComponent,
           OutOfAmmoWarningComponent, NotEnoughFuelWarningComponent>();
  Register<AmountComponent, RawAmountComponent, CurrencyTypeComponent, BulletTypeComponent, BulletEntityComponent,
           BulletImageAddressComponent, BulletImageRefComponent, SlotIndexComponent, ConversionRateComponent,
           AdRefillShotsComponent, FuelRefillDateComponent, PremiumCostComponent, SciencePointComponent,
           CurrencyRewardComponent, BulletRewardComponent, RewardPricePredictionComponent, LoginRewardComponent,
           SupplyDropWeightComponent, SupplyDropClaimedDateComponent, RewardClaimedDateComponent, PurchaseDateComponent,
           ClaimedOfferComponent, SmokeExchangeComponent, PremiumGainedBySourceComponent, UpgradeValueComponent,
           PurchaseUpgradeComponent, PurchaseAllUpgradeComponent, PurchaseCamouflageComponent, PurchaseBulletComponent,
           FreeBulletPurchaseComponent, PurchaseCurrencyComponent, PurchaseShopItemComponent,
           PurchaseLoginRewardComponent, PurchaseAmmoRefillRewardComponent, PurchasePendingComponent,
           PurchaseStateComponent, PurchaseButtonUIStateComponent, RewardedVideoRequestComponent, ShopOrderComponent,
           ShopPriceComponent, ShopRewardComponent, ShopDiscountComponent, CalculatedDiscountPercentageComponent,
           DisplayedDiscountPercentageComponent, ShopItemDescriptionComponent, ShopFlagDescriptionComponent,
           ShopFlagSaveComponent, ShopItemFlagDescriptionLocalizationComponent, ShopItemFlagSaveLocalizationComponent,
           InAppIdComponent, InAppLocalizedPriceStringComponent, VideoPlacementNameComponent,
           InGamePlacementNameComponent, PresenterComponent, ShowComponent, HideComponent, HPBarPositionComponent,
           WarningIconComponent, ShowErrorComponent, ShowErrorDurationComponent, ProgressComponent,
           TransitionDirectionComponent, TransitionDurationComponent>();
  Register<PendingFreeBulletPurchaseComponent>();
}

}  // namespace treadline
