#include "game/play/pickup.h"

#include <algorithm>

#include "components/health.h"
#include "components/motion.h"
#include "components/unit.h"
#include "data/database/entity_authoring.h"
#include "data/database/entity_utility.h"
#include "data/database/guids.h"
#include "engine/engine.h"
#include "messages/combat.h"

namespace treadline {

void PickupBehaviour::OnLinkEntity(Entity entity) {
  entity_ = entity;
  for (Drawable* picture : Owner().FindAllBelow<Drawable>()) pictures_.push_back(*picture);
  SetInvincible(entity, true);  // it comes out of an explosion
  highest_ = Owner().Position().y;
}

void PickupBehaviour::OnFrame() {
  if (!entity_.IsAlive()) return;
  highest_ = std::max(highest_, Owner().Position().y);
  const float seconds = Engine::Current().Now().delta;
  if (invincibleSeconds_ > 0 && (invincibleSeconds_ -= seconds) <= 0) SetInvincible(entity_, false);
  if (HasLifetime(entity_)) Blink(GetLifetime(entity_).Value);
}

/// Ever faster towards the end.
void PickupBehaviour::Blink(float lifetime) {
  if (lifetime > BlinkThreshold) return Show(true);
  const float share = std::clamp(lifetime / BlinkThreshold, 0.0f, 1.0f);
  const float interval = MinBlinkInterval + (MaxBlinkInterval - MinBlinkInterval) * share;
  blinkTimer_ += Engine::Current().Now().delta;
  if (blinkTimer_ < interval) return;
  blinkTimer_ -= interval;
  Show(!isVisible_);
}

void PickupBehaviour::Show(bool visible) {
  if (visible == isVisible_) return;
  isVisible_ = visible;
  for (const Ref<Drawable>& picture : pictures_) {
    if (picture) picture->SetEnabled(visible);
  }
}

void PickupBehaviour::ContactBegin(const Contact&) {
  constexpr float LeastFall = 0.5f;  // what lies in the level from the beginning only settles
  if (hasLanded_ || !entity_.IsAlive() || highest_ - Owner().Position().y < LeastFall) return;
  hasLanded_ = true;
  EntityUtility::PlayAudio(entity_.GetWorld(), GUIDConstants::AUDIO__REPAIR_BOX_HIT_THE_GROUND, Owner().Position());
}

void PickupBehaviour::TriggerBegin(const Contact& contact) {
  const Object* touching = contact.other ? &contact.other->Owner() : nullptr;
  const auto* unit = touching ? touching->Find<EntityAuthoringBehavior>() : nullptr;
  // Several parts of the tank may arrive in one step: the first one takes it.
  if (!unit || !HasPlayer(unit->Entity) || !HasPickupAmount(entity_) || HasDestroy(entity_)) return;
  Give(unit->Entity);
  SetDestroy(entity_, true);
}

void PickupBehaviour::Give(Entity player) {
  const World world = entity_.GetWorld();
  const float amount = GetPickupAmount(entity_).Value;
  const int whole = static_cast<int>(amount);
  switch (Type) {
    case PickupTypeEnum::Repair:
      return world.Publish(HealCommand{amount, player, HealSourceEnum::Pickup});
    case PickupTypeEnum::Ammo:
      return world.Publish(AmmoPickupCommand{whole, player, BulletType});
    case PickupTypeEnum::Radio:
      return world.Publish(RadioPickupCommand{whole, player});
    case PickupTypeEnum::Fuel:
      return world.Publish(FuelPickupCommand{whole, player});
  }
}

}  // namespace treadline
