#pragma once

#include <memory>

#include "components/enums.h"
#include "components/participants.h"
#include "components/prelude.h"

namespace engine {
class LocalizedText;
}

namespace treadline {

/// Place in a list of tanks, shells or shop items.
struct ShopOrderComponent {
  int Value;
};
COMPONENT(ShopOrder, Value)
SAVED(ShopOrder)

/// Price of a shop item.
struct ShopPriceComponent {
  CurrencyTypeEnum Type;
  int Amount;
};
COMPONENT(ShopPrice, Type, Amount)
SAVED(ShopPrice)

/// What a shop item gives.
struct ShopRewardComponent {
  CurrencyTypeEnum Type;
  int Amount;
};
COMPONENT(ShopReward, Type, Amount)
SAVED(ShopReward)

/// Discount of a shop item.
struct ShopDiscountComponent {
  float Value;
};
COMPONENT(ShopDiscount, Value)
SAVED(ShopDiscount)

/// The discount as it is.
struct CalculatedDiscountPercentageComponent {
  float Value;
};
COMPONENT(CalculatedDiscountPercentage, Value)
SAVED(CalculatedDiscountPercentage)

/// The discount as it is shown.
struct DisplayedDiscountPercentageComponent {
  float Value;
};
COMPONENT(DisplayedDiscountPercentage, Value)
SAVED(DisplayedDiscountPercentage)

/// Name and price of a shop item; kept for old data.
struct ShopItemDescriptionComponent {
  SharedText Name, DummyPrice;
};
COMPONENT(ShopItemDescription, Name, DummyPrice)
SAVED(ShopItemDescription)

/// The flag on a shop item: its text and colour.
struct ShopFlagDescriptionComponent {
  SharedText Text;
  int ColorId;
};
COMPONENT(ShopFlagDescription, Text, ColorId)
SAVED(ShopFlagDescription)

/// The flag that says how much one saves.
struct ShopFlagSaveComponent {
  SharedText Text;
  int Percentage, ColorId;
};
COMPONENT(ShopFlagSave, Text, Percentage, ColorId)
SAVED(ShopFlagSave)

/// The text of the item's flag in the player's language.
struct ShopItemFlagDescriptionLocalizationComponent {
  std::shared_ptr<const LocalizedText> Value;
};
COMPONENT(ShopItemFlagDescriptionLocalization, Value)

/// The text of the saving flag in the player's language.
struct ShopItemFlagSaveLocalizationComponent {
  std::shared_ptr<const LocalizedText> Value;
};
COMPONENT(ShopItemFlagSaveLocalization, Value)

/// Is paid by watching a video.
FLAG(ShopVideoReward)
SAVED(ShopVideoReward)

/// Opens the wall of offers.
FLAG(ShopOfferwall)
SAVED(ShopOfferwall)

/// The store's id of a shop item.
struct InAppIdComponent {
  SharedText Value;
};
COMPONENT(InAppId, Value)
SAVED(InAppId)

/// The store's price in the player's money.
struct InAppLocalizedPriceStringComponent {
  SharedText Value;
};
COMPONENT(InAppLocalizedPriceString, Value)

/// Where the advertisement service knows the video from.
struct VideoPlacementNameComponent {
  SharedText Value;
};
COMPONENT(VideoPlacementName, Value)
SAVED(VideoPlacementName)

/// Where in the game the video is offered.
struct InGamePlacementNameComponent {
  SharedText Value;
};
COMPONENT(InGamePlacementName, Value)
SAVED(InGamePlacementName)

/// The store is being asked.
FLAG(ConnectingToStore)

/// The wall of offers is on its way.
FLAG(OfferwallLoading)

/// The widget that shows this record.
struct PresenterComponent {
  Participants Value;
};
COMPONENT(Presenter, Value)

}  // namespace treadline
