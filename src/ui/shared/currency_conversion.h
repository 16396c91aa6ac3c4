#pragma once

#include "ui/kit/kit.h"
#include "ui/kit/number_offer.h"

namespace treadline {

/// Gold for another currency, as often as the player likes.
class CurrencyConversionGUI final : public Popup<CurrencyConversionGUI> {
 public:
  Entity PurchaseEntity;  // what is on offer
  Amount Received, Price;
  Ref<PlateButton> BuyButton;
  static void Build(Object& canvas);
  void OnCloseButton() override { RefuseOffer(PurchaseEntity); }
};

}  // namespace treadline
