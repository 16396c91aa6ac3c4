#pragma once

#include <vector>

#include "components/economy.h"
#include "ui/kit/kit.h"

namespace treadline {

/// What an item costs is what its button says.
class ShopBuyButton final : public Component {
 public:
  Ref<PlateButton> Button;
  void Setup(Entity item);
  /// Green while it can be bought. It can be pressed all the same: the shop then leads to what is missing.
  void UpdateButtonState();

 private:
  Entity item_;
};

/// Says why an item is worth a look.
class ShopFlag final : public Component {
 public:
  Ref<Image> BackgroundImage, BrightImage;
  Ref<Label> PrimaryText;
  static void Build(Object& card, const Spot& spot, const LocalizedText& text, int color);
  void ApplyPalette(int color);
};

/// One thing that the shop sells.
class ShopItemCard final : public Component {
 public:
  Entity shopItemEntity;
  CurrencyTypeEnum rewardType{};
  Ref<ShopBuyButton> BuyButton;
  Ref<Image> ItemRewardImage;
  Ref<UiRect> Gain;  // what was bought rises from here, clear of the words
  void Setup(Entity item);
  void OnClick(World world);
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
  void JumpToWrench() { ScrollTo(CurrencyTypeEnum::Repair); }
  void JumpToGrey() { ScrollTo(CurrencyTypeEnum::Soft); }
  void JumpToEagle() { ScrollTo(CurrencyTypeEnum::Premium); }
  void JumpToBulb() { ScrollTo(CurrencyTypeEnum::Science); }
  void JumpToFuel() { ScrollTo(CurrencyTypeEnum::Fuel); }

 private:
  void OnShow(CurrencyTypeEnum currency);
  void Fill();
  static Task<> Buy(Ref<ShopGUI> shop, Ref<ShopItemCard> card);
  float PlaceOf(CurrencyTypeEnum currency) const;
  ecs::Subscription shown_, leftGarage_, watched_;
  double nextVideo_ = 0;
  float from_ = 0, to_ = 0, passed_ = -1;  // of a glide; below 0 for none
};

/// What the player has, above the items. A tap jumps to where it is sold.
class ShopCurrencyHeaderGUI final : public Component {
 public:
  static void Build(Object& panel, ShopGUI& shop);
};

/// Opens the shop at its gold.
class MainMenuShopButton final : public WorldAuthoringBehaviour {
 public:
  void Created() override;
};

}  // namespace treadline
