#pragma once

#include <memory>
#include <vector>

#include "components/enums.h"
#include "components/prelude.h"

namespace engine {
class Material;
class Texture;
}  // namespace engine

namespace treadline {

/// Drives another tank of the player's.
struct SelectTank {
  Entity Value;
};

/// Wears this camouflage from now on.
struct SelectCamouflage {
  int Value;
};

/// Shows this camouflage on its campaign's tanks.
struct ChangeCamouflage {
  int Value;
};

/// The pattern of a camouflage was put on these materials.
struct CamouflageTextureChanged {
  std::vector<std::shared_ptr<engine::Material>> Material;
  std::shared_ptr<engine::Texture> Texture;
};

struct PurchaseTankSuccessful {
  int VehicleId;
  CurrencyTypeEnum SpentCurrency;
  int SpentAmount;
};

struct PurchaseUpgradeSuccessful {
  UpgradeTypeEnum UpgradeType;
  CurrencyTypeEnum SpentCurrency;
  int SpentAmount;
};

struct PurchaseAllUpgradeSuccessful {
  int VehicleId;
  CurrencyTypeEnum SpentCurrency;
  int SpentAmount;
};

struct PurchaseCamouflageSuccessful {
  int CamouflageId;
  CurrencyTypeEnum SpentCurrency;
  int SpentAmount;
};

struct PurchaseBulletSuccessful {
  BulletTypeEnum BulletType;
  int Quantity;
  CurrencyTypeEnum SpentCurrency;
  int SpentAmount;
};

struct PurchaseCurrencyConversionSuccessful {
  CurrencyTypeEnum ToCurrency;
  int Quantity;
  CurrencyTypeEnum SpentCurrency;
  int SpentAmount;
};

struct PurchaseShopItemSuccessful {
  SharedText ItemId;
  CurrencyTypeEnum SpentCurrency;
  int SpentAmount;
};

struct ReviveForPremiumSuccessful {
  int SpentAmount;
};

/// Looks again which login reward is due.
struct UpdateLoginRewardCommand {};

/// Opens the supply drop.
struct ClaimSupplyDropCommand {};

/// The supply drop held this.
struct SupplyDropClaimed {
  Entity DbReward;
};

}  // namespace treadline
