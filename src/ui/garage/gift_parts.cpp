#include "ui/garage/gift_parts.h"

#include "components/economy.h"
#include "engine/assets.h"
#include "ui/kit/counters.h"

namespace treadline {

static std::string_view IconOf(const Entity& reward) {
  return HasBulletReward(reward) ? ShellIcon(GetBulletReward(reward).BulletType)
                                 : CurrencySpriteCache::Get(GetCurrencyReward(reward).CurrencyType);
}

void BundleItemLineGUI::Set(const Entity& reward) {
  ShownAmount = HasBulletReward(reward) ? GetBulletReward(reward).Amount : GetCurrencyReward(reward).Amount;
  Parts.Icon->sprite = InterfaceSprite(IconOf(reward));
  Parts.Text->text.Set("+" + std::to_string(ShownAmount));
}

std::shared_ptr<Sprite> GiftSprite(std::string_view name) {
  return AssetRef<Sprite>("screens", std::string(name)).Wait();
}

}  // namespace treadline
