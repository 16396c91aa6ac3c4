#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "app/app_controller.h"
#include "app/start.h"
#include "components/economy.h"
#include "components/level.h"
#include "components/records.h"
#include "components/tanks.h"
#include "components/unit.h"
#include "data/player/player_world.h"
#include "engine/engine.h"
#include "game/common/holdings.h"
#include "game/common/levels.h"
#include "game/common/player_tank.h"
#include "game/common/tank_upgrades.h"
#include "messages/purchases.h"
#include "messages/screens.h"
#include "paths.h"
#include "stage/stage.h"
#include "ui/garage/camouflages.h"
#include "ui/garage/garage_tanks.h"
#include "ui/garage/garage_upgrades.h"
#include "ui/kit/counters.h"
#include "ui/kit/shop.h"

using namespace treadline;

namespace {

/// The workshop before the second level, as a player finds it.
class Garage : public testing::Test {
 protected:
  void Run(float seconds) {
    for (int frame = 0; frame < static_cast<int>(seconds * 60); ++frame) engine.RunFrame();
  }
  const Universe& Worlds() { return controller.Worlds(); }
  template <class GUI>
  GUI& The() {
    return *Worlds().SimulationWorld.GetSingleton<GUI>();
  }
  int& Owns(CurrencyTypeEnum currency) { return GetAmount(FindHolding(Worlds().PlayerWorld, currency)).Value; }
  void Give(CurrencyTypeEnum currency, int amount) {
    SetAmount(FindHolding(Worlds().PlayerWorld, currency), {amount});
    Run(0.1f);
  }
  Entity Tank() { return FindSelectedTank(Worlds().PlayerWorld, CampaignTypeEnum::Ardennek); }
  int LevelOfGun() {
    return GetLevel(GetDatabaseEntity(FindUpgradeInForce(Tank(), UpgradeTypeEnum::ReloadTime)).Value).Value;
  }

  Engine engine{{.headless = true, .seed = 3, .shippedDir = DataDir()}};
  AppController& controller = [this]() -> AppController& {
    RegisterStage();
    return StartScene(KorvathUtility::LevelScene(CampaignTypeEnum::Ardennek, 1), FirstRun::Waits);
  }();
  void SetUp() override { Run(3); }
};

}  // namespace

TEST_F(Garage, AnUpgradeIsBoughtWithExactlyItsPriceAndNotWithOneLess) {
  for (const Entity row : Worlds().SimulationWorld.GetEntities().With<TankInformationGUI>().AsSet())
    if (row.Get<TankInformationGUI>()->Type == UpgradeTypeEnum::ReloadTime) SetClicked(row, true);
  Run(0.5f);
  GarageUpgradeGUI& popup = The<GarageUpgradeGUI>();
  ASSERT_TRUE(popup.IsOpen());
  const int price = GetAmount(popup.upgradeGUI->nextDatabaseEntity).Value;
  Give(CurrencyTypeEnum::Science, price - 1);
  popup.OnBuyButton();
  Run(0.5f);
  EXPECT_EQ(LevelOfGun(), 0);
  EXPECT_TRUE(The<ShopGUI>().IsOpen());  // it leads to what is missing
  The<ShopGUI>().OnHide();
  Give(CurrencyTypeEnum::Science, price);
  popup.OnBuyButton();
  Run(0.5f);
  EXPECT_EQ(LevelOfGun(), 1);
  EXPECT_EQ(Owns(CurrencyTypeEnum::Science), 0);
  EXPECT_EQ(popup.upgradeGUI->currentLevel, 1);
}

TEST_F(Garage, ATappedTankStandsInTheWorkshopAndWaitsForItsPrice) {
  const auto& cards = The<TankPresentationGUI>().Cards;
  ASSERT_EQ(cards.size(), 4u);
  const Entity before = Tank();
  cards[1]->Button->clicked();
  Run(1);
  EXPECT_NE(Tank(), before);
  EXPECT_FALSE(HasPurchaseDate(Tank()));
  EXPECT_EQ(std::ranges::count_if(cards, [](const auto& card) { return !card->Button->CanInteract(); }), 1);
  cards[0]->Button->clicked();
  Run(1);
  EXPECT_EQ(Tank(), before);
}

TEST_F(Garage, PaintThatWasOnlyTriedOnComesOffAgain) {
  std::vector<int> worn;
  const ecs::Subscription painted = Worlds().AppWorld.Subscribe<ChangeCamouflage>(
      [&](const ChangeCamouflage& change) { worn.push_back(change.Value); });
  CamouflageSelectorGUI& selector = The<CamouflageSelectorGUI>();
  selector.Show();
  Run(0.5f);
  const auto own =
      std::ranges::find_if(selector.Cards, [](const auto& card) { return HasSelected(card->PlayerRecord); });
  ASSERT_NE(own, selector.Cards.end());
  const int stored = (*own)->camId;
  selector.Cards.back()->ClickButton->clicked();
  Run(0.5f);
  EXPECT_EQ(worn.back(), selector.Cards.back()->camId);
  worn.clear();
  selector.OnCloseButton();
  Run(0.5f);
  EXPECT_NE(std::ranges::find(worn, stored), worn.end());
}

TEST_F(Garage, GoldBecomesWrenches) {
  Give(CurrencyTypeEnum::Premium, 100);
  const int wrenches = Owns(CurrencyTypeEnum::Repair);
  for (const Entity counter : Worlds().SimulationWorld.GetEntities().With<CurrencyDisplayGUI>().AsSet())
    if (counter.Get<CurrencyDisplayGUI>()->Type == CurrencyTypeEnum::Repair) SetClicked(counter, true);
  Run(0.5f);
  CurrencyConversionGUI& popup = The<CurrencyConversionGUI>();
  ASSERT_TRUE(popup.IsOpen());
  popup.BuyButton->clicked();
  Run(0.5f);
  EXPECT_EQ(Owns(CurrencyTypeEnum::Premium), 82);
  EXPECT_EQ(Owns(CurrencyTypeEnum::Repair), wrenches + 360);
  EXPECT_TRUE(popup.IsOpen());
}
