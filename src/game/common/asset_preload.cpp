#include "game/common/asset_preload.h"

#include "components/app.h"

namespace treadline {

// The set hears of a change before we do, since it was there first.
RequiresAssetPreloadCondition::RequiresAssetPreloadCondition(ecs::ISystem& system, const World& world)
    : state_(new State{system, world.GetEntities().With<LoadingAssetComponent>().AsSet()}) {
  const auto check = [state = state_.get()](Entity, const LoadingAssetComponent&) { state->CheckActive(); };
  added_ = world.SubscribeEntityComponentAdded<LoadingAssetComponent>(check);
  removed_ = world.SubscribeEntityComponentRemoved<LoadingAssetComponent>(check);
  state_->CheckActive();
}

}  // namespace treadline
