#include "game/common/hit_zones.h"

#include <array>

#include "components/health.h"
#include "components/unit.h"
#include "data/database/guids.h"
#include "messages/combat.h"

namespace treadline {

const HitZoneStyle& HitZoneStyles::Of(HitZoneEnum zone) {
  constexpr int64_t NeckSound = GUIDConstants::AUDIO__EXPLOSION_03;
  static constexpr std::array<HitZoneStyle, 5> Styles{{
      {0.8f, {1, 1, 1, 1}, "", 1, 0},                       // Body
      {1.1f, {1, 0.85f, 0, 1}, "", 1.444f, 0},              // Tower
      {0.5f, {0.75f, 0.75f, 0.75f, 1}, "", 1, 0},           // Caterpillar
      {0.2f, {1, 1, 1, 1}, "", 1, 0},                       // Sandbag
      {1.5f, {1, 0.35f, 0.1f, 1}, "!", 1.444f, NeckSound},  // Neck
  }};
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

namespace {

bool Hits(const BulletCollision& hit, const Ref<Collider>& part) { return hit.HitCollider && hit.HitCollider == part; }

}  // namespace

HitZoneEnum TankHitZoneBehaviour::Resolve(const BulletCollision& hit) const {
  const auto hits = [&](const Ref<Collider>& part) { return Hits(hit, part); };
  if (NeckEnabled && (hits(TowerCollider) || hits(BodyCollider)) &&
      NeckRect.Contains(Vec2(Owner().ToLocal(Vec3(hit.ContactPoint, 0)))))
    return HasPlayer(entity_) || HasBuddy(entity_) ? HitZoneEnum::Body : HitZoneEnum::Neck;
  if (hits(TowerCollider)) return HitZoneEnum::Tower;
  if (hits(CaterpillarCollider)) return HitZoneEnum::Caterpillar;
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
