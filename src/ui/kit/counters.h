#pragma once

#include <functional>
#include <string_view>

#include "components/economy.h"
#include "ui/kit/counting_tween.h"
#include "ui/kit/kit.h"

namespace treadline {

/// The picture of a kind of shells.
std::string_view ShellIcon(BulletTypeEnum type);

/// How much the player has of one currency. A tap offers to exchange gold for it.
class CurrencyDisplayGUI : public DrawnWidget<CurrencyDisplayGUI> {
 public:
  explicit CurrencyDisplayGUI(CurrencyTypeEnum type) : Type(type) {}
  const CurrencyTypeEnum Type;
  Ref<Label> Text;
  /// What a tap does instead of opening the shop.
  std::function<void()> OnClickAction;
  void Draw(int amount);
  /// The button pulses while there is too little.
  void SetWarning(bool isWarning);
  void OnHide(Universe& universe) override;
  void OnFrame() override;

 private:
  virtual void Write(int amount);
  IntTween shown_;
  bool isDrawn_ = false;
};

/// One whose tap opens the shop, where this currency is sold.
template <CurrencyTypeEnum Currency>
class ShopCurrencyDisplayGUI : public CurrencyDisplayGUI {
 public:
  ShopCurrencyDisplayGUI() : CurrencyDisplayGUI(Currency) {}

 protected:
  void OnClick() override;
};
using SoftDisplayGUI = ShopCurrencyDisplayGUI<CurrencyTypeEnum::Soft>;
using HardDisplayGUI = ShopCurrencyDisplayGUI<CurrencyTypeEnum::Premium>;
using ScienceDisplayGUI = ShopCurrencyDisplayGUI<CurrencyTypeEnum::Science>;
using RepairDisplayGUI = ShopCurrencyDisplayGUI<CurrencyTypeEnum::Repair>;

/// Of how much fuel there can be, and when the next comes.
class FuelDisplayGUI final : public ShopCurrencyDisplayGUI<CurrencyTypeEnum::Fuel> {
 public:
  Ref<Label> RefillCountdownText;
  Ref<Object> RefillCountdownBadge;
  void SetRefillCountdown(int seconds);
  void HideRefillCountdown();
  void OnHide(Universe& universe) override;

 protected:
  void OnLinked(Entity entity) override;

 private:
  void Write(int amount) override;
  int shownRefillSeconds_ = -1;
};

/// A counter in a row of them: `AddCurrencyCounter<SoftDisplayGUI>(counters, CurrencyTypeEnum::Soft)`.
template <class GUI, class... A>
GUI& AddCurrencyCounter(Object& row, CurrencyTypeEnum currency, A&&... arguments) {
  const Counter counter = AddCounter(row, {Middle, {}, {228, 78}}, CurrencySpriteCache::Get(currency));
  GUI& gui = counter.Tap->Owner().Add<GUI>(std::forward<A>(arguments)...);
  gui.Text = counter.Text;
  return gui;
}
FuelDisplayGUI& AddFuelCounter(Object& row);

}  // namespace treadline
