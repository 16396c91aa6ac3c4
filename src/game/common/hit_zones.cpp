#include "game/common/hit_zones.h"

#include <array>

#include "components/health.h"
#include "components/unit.h"
#include "data/database/guids.h"
#include "messages/combat.h"

namespace treadline {

/// The factor for the damage of a hit in this zone, and how the hit is shown and heard.
const HitZoneStyle& HitZoneStyles::Of(HitZoneEnum zone) {
  constexpr float LargeFont = 1.444f;
  static constexpr std::array<HitZoneStyle, 5> Styles{{
      /* Body */ {.Multiplier = 0.8f},
      /* Tower */ {.Multiplier = 1.1f, .TextColor = {1, 0.85f, 0, 1}, .FontScale = LargeFont},
      /* Caterpillar */ {.Multiplier = 0.5f, .TextColor = {0.75f, 0.75f, 0.75f, 1}},
      /* Sandbag */ {.Multiplier = 0.2f},
      /* Neck */
      {.Multiplier = 1.5f,
       .TextColor = {1, 0.35f, 0.1f, 1},
       .Suffix = "!",
       .FontScale = LargeFont,
       .AudioId = GUIDConstants::AUDIO__EXPLOSION_03},
  }};
  static_assert(Styles.size() == static_cast<size_t>(HitZoneEnum::Neck) + 1, "one for each zone, in the same order");
  static constexpr HitZoneStyle Unknown;
  const auto index = static_cast<size_t>(zone);
  return index < Styles.size() ? Styles[index] : Unknown;
}

void TankHitZoneBehaviour::OnLinkEntity(Entity entity) {
  entity_ = entity;
  entity.Set<TankHitZoneBehaviour>(*this);
  SetDamageResolver(entity, {Ref<TankHitZoneBehaviour>(*this).As<IDamageResolver>()});
}

float TankHitZoneBehaviour::ProcessCollision(const BulletCollision& hit, float damage, HitZoneEnum& zone) {
  zone = Resolve(hit);
  return HitZoneStyles::Of(zone).Multiplier * damage;
}

static bool Hits(const BulletCollision& hit, const Ref<Collider>& part) {
  return hit.HitCollider && hit.HitCollider == part;
}

/// Finds the part of the tank that was hit. Tanks on the player's side have no weak neck: there, the hull is hit.
HitZoneEnum TankHitZoneBehaviour::Resolve(const BulletCollision& hit) const {
  const bool hitsTower = Hits(hit, TowerCollider), hitsHull = Hits(hit, BodyCollider);
  const Vec2 localPoint(Owner().ToLocal(Vec3(hit.ContactPoint, 0)));
  const bool hitsNeck = NeckEnabled && (hitsTower || hitsHull) && NeckRect.Contains(localPoint);
  const bool isFriendly = HasPlayer(entity_) || HasBuddy(entity_);
  if (hitsNeck) return isFriendly ? HitZoneEnum::Body : HitZoneEnum::Neck;
  if (hitsTower) return HitZoneEnum::Tower;
  if (Hits(hit, CaterpillarCollider)) return HitZoneEnum::Caterpillar;
  return HitZoneEnum::Body;
}

void CannonHitZoneBehaviour::OnLinkEntity(Entity entity) {
  entity.Set<CannonHitZoneBehaviour>(*this);
  SetDamageResolver(entity, {Ref<CannonHitZoneBehaviour>(*this).As<IDamageResolver>()});
}

float CannonHitZoneBehaviour::ProcessCollision(const BulletCollision& hit, float damage, HitZoneEnum& zone) {
  zone = Hits(hit, SandbagCollider) ? HitZoneEnum::Sandbag : HitZoneEnum::Body;
  return HitZoneStyles::Of(zone).Multiplier * damage;
}

}  // namespace treadline
