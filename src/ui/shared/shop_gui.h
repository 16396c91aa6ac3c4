#pragma once

#include <vector>

#include "components/economy.h"
#include "ui/kit/kit.h"

namespace treadline {

/// One thing that the shop sells.
class ShopItemCard final : public Component {
 public:
  Entity shopItemEntity;
  CurrencyTypeEnum rewardType{};
  Ref<PlateButton> BuyButton;
  void Setup(Entity item);
  /// Green while it can be bought. It can be pressed all the same: the shop then leads to what is missing.
  void UpdateButtonState();
};

/// Gold for everything else, and a little of it for a video. Any screen opens it at a currency with `ShowShopCommand`;
/// `HideShopCommand` is told once for each closing.
class ShopGUI final : public Popup<ShopGUI> {
 public:
  std::vector<Ref<ShopItemCard>> Cards;
  Ref<Object> Strip;
  static void Build(Object& canvas);
  void OnUniverseInitializationCompleted(Universe& universe) override;
  void OnFrame() override;
  void OnCloseButton() override { OnHide(); }
  void OnHide();
  /// At once.
  void JumpTo(CurrencyTypeEnum currency);
  void ScrollTo(CurrencyTypeEnum currency);

 private:
  void OnShow(CurrencyTypeEnum currency);
  void Fill();
  float PlaceOf(CurrencyTypeEnum currency) const;
  ecs::Subscription shown_, leftGarage_;
  float from_ = 0, to_ = 0, passed_ = -1;  // of a glide; below 0 for none
};

/// Opens the shop at its gold.
class MainMenuShopButton final : public WorldAuthoringBehaviour {
 public:
  void Created() override;
};

}  // namespace treadline
