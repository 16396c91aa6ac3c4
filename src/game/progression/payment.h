#pragma once

#include "components/economy.h"
#include "components/purchases.h"
#include "messages/screens.h"

namespace treadline {

/// Answers a purchase: takes the price from what the player holds of a currency, or opens the shop where it is sold.
inline bool Pay(const Entity& request, const Entity& holding, int price) {
  const int held = GetAmount(holding).Value;
  const bool isPaid = held >= price;
  if (isPaid)
    SetAmount(holding, {held - price});
  else
    request.GetWorld().Publish(ShowShopCommand{GetCurrencyType(holding).Value});
  SetPurchaseState(request, {isPaid});
  return isPaid;
}

}  // namespace treadline
