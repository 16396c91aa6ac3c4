#pragma once

#include <memory>
#include <string>

#include "components/enums.h"
#include "components/prelude.h"
#include "engine/ref.h"

namespace engine {
class Sprite;
class UiRect;
}  // namespace engine

namespace treadline {

/// Asks to buy the chosen tank.
FLAG(PurchaseTank)

/// Asks to buy this step of an upgrade.
struct PurchaseUpgradeComponent {
  Entity Value;
};
COMPONENT(PurchaseUpgrade, Value)

/// Asks to buy all remaining upgrades of a tank.
struct PurchaseAllUpgradeComponent {
  Entity ppTankEntity, dbTankEntity;
  int EaglePrice;
};
COMPONENT(PurchaseAllUpgrade, ppTankEntity, dbTankEntity, EaglePrice)

/// Asks to buy a camouflage.
struct PurchaseCamouflageComponent {
  int Value;
};
COMPONENT(PurchaseCamouflage, Value)

/// Asks to buy shells.
struct PurchaseBulletComponent {
  Entity ppBulletEntity, dbBulletEntity, ppCurrencyEntity;
};
COMPONENT(PurchaseBullet, ppBulletEntity, dbBulletEntity, ppCurrencyEntity)

/// The asked shells are a present of this many.
struct FreeBulletPurchaseComponent {
  int Value;
};
COMPONENT(FreeBulletPurchase, Value)

/// Shells that a lesson gives next time.
struct PendingFreeBulletPurchaseComponent {
  BulletTypeEnum BulletType;
  int Amount;
};
WORLD_COMPONENT(PendingFreeBulletPurchase, BulletType, Amount)

/// Asks to change one currency into another.
struct PurchaseCurrencyComponent {
  Entity ppFromCurrencyEntity, ppToCurrencyEntity, dbConversionEntity;
};
COMPONENT(PurchaseCurrency, ppFromCurrencyEntity, ppToCurrencyEntity, dbConversionEntity)

/// Asks to buy an item of the shop.
struct PurchaseShopItemComponent {
  Entity Value;
};
COMPONENT(PurchaseShopItem, Value)

/// Asks for the login reward of a day.
struct PurchaseLoginRewardComponent {
  int Value;
};
COMPONENT(PurchaseLoginReward, Value)

/// Asks for the level's reward once more.
FLAG(PurchaseDoubleReward)

/// Asks for a full repair.
FLAG(PurchaseRepairReward)

/// Asks to refill this kind of shell.
struct PurchaseAmmoRefillRewardComponent {
  BulletTypeEnum Value;
};
COMPONENT(PurchaseAmmoRefillReward, Value)

/// Asks for one more use of smoke.
FLAG(PurchaseSmokeSkillRefill)

/// Asks for a revive.
FLAG(PurchaseRevive)

/// What pays for the request.
struct PurchasePendingComponent {
  Entity dbEntity;
};
COMPONENT(PurchasePending, dbEntity)

/// The answer to a request.
struct PurchaseStateComponent {
  bool IsSuccess;
};
COMPONENT(PurchaseState, IsSuccess)

/// Where to show that a purchase went well, and with which picture.
struct PurchaseButtonUIStateComponent {
  Ref<UiRect> Location;
  std::shared_ptr<Sprite> Image;
};
COMPONENT(PurchaseButtonUIState, Location, Image)

/// Rises from a point of the screen and fades: what was just gained.
struct PurchaseContentNotification {
  std::string Text;
  std::shared_ptr<engine::Sprite> Sprite;
  Vec2 Position;
};

/// The player pressed "buy".
FLAG(InitiatePurchase)

/// Can be bought, or watched, right now.
FLAG(CanBePurchased)

/// The video that is being shown.
struct RewardedVideoRequestComponent {
  Entity DbEntity;
};
COMPONENT(RewardedVideoRequest, DbEntity)

/// The request waits for its video.
FLAG(RewardedVideoSent)

}  // namespace treadline
