#include "ui/garage/gift_parts.h"

#include <array>

#include "components/economy.h"
#include "engine/assets.h"

namespace treadline {

namespace {

std::string_view IconOf(const Entity& reward) {
  constexpr std::array<std::string_view, 5> Currencies{"icon-wolf", "icon-eagle", "icon-wrench", "icon-bulb",
                                                       "icon-fuel"};
  constexpr std::array<std::string_view, 3> Shells{"icon-ammo-he", "icon-ammo-ap", "icon-ammo-smoke"};
  if (HasBulletReward(reward)) return Shells.at(static_cast<size_t>(GetBulletReward(reward).BulletType));
  return Currencies.at(static_cast<size_t>(GetCurrencyReward(reward).CurrencyType));
}

}  // namespace

void GiftLine::Set(const Entity& reward) {
  Shown = HasBulletReward(reward) ? GetBulletReward(reward).Amount : GetCurrencyReward(reward).Amount;
  Parts.Icon->sprite = InterfaceSprite(IconOf(reward));
  Parts.Text->text.Set("+" + std::to_string(Shown));
}

std::shared_ptr<Sprite> GiftSprite(std::string_view name) {
  return AssetRef<Sprite>("screens", std::string(name)).Wait();
}

}  // namespace treadline
