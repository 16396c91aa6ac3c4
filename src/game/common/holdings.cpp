#include "game/common/holdings.h"

#include "components/economy.h"
#include "data/player/player_world.h"

namespace treadline {

Entity FindHolding(const World& playerWorld, CurrencyTypeEnum currency) {
  return FindRecord(playerWorld, CurrencyTypeComponent{currency});
}
Entity FindShells(const World& playerWorld, BulletTypeEnum type) {
  return FindRecord(playerWorld, BulletTypeComponent{type});
}

}  // namespace treadline
