#pragma once

#include <cstdint>
#include <optional>

#include "components/enums.h"
#include "components/prelude.h"

namespace treadline {

enum class IngameNotificationKindEnum : int32_t;

/// What many systems ask of entities.
class CoreEntityUtility {
 public:
  static constexpr UpgradeTypeEnum TankUpgradeTypes[] = {UpgradeTypeEnum::HP, UpgradeTypeEnum::Speed,
                                                         UpgradeTypeEnum::ReloadTime};

  /// Its side; none for pick-ups and props.
  static std::optional<TeamEnum> TryGetTeam(Entity entity);
  /// The entities that say what kind of scene this is, which campaign and which level.
  static ecs::EntitySet GetSceneInfoSet(const World& world);
  /// A child goes with its parent, and names it.
  static void SetParent(Entity child, Entity parent);
  /// The campaign under which the choice of a tank is kept: each has its own.
  static CampaignTypeEnum ConvertTankCampaignType(CampaignTypeEnum campaign) { return campaign; }
  /// What an attack leaves behind hits as the attack would, and spares what it has hit.
  static void CopyDependentComponents(Entity source, Entity target);
  /// Fog and some paints hide the tank from planes.
  static bool IsProtectedAgainstHarrowhawk(Entity player);

  // Numbers over a unit. None for amounts of 0 and less, or over what has no bar.
  static void CreateDamageNotification(const World& world, int damage, Entity target, HitZoneEnum zone);
  static void CreateHealNotification(const World& world, int healed, Entity target);
  static void CreateAmmoNotification(const World& world, int shots, BulletTypeEnum type, Entity target);
  static void CreateFuelNotification(const World& world, int amount, Entity target);
  static void CreateRadioNotification(const World& world, int amount, Entity target);
  static void CreatePickupNotification(const World& world, int amount, IngameNotificationKindEnum kind, Entity target);
  static void SetPositionAboveHPBar(const World& world, Entity notification, Entity target);

  /// That of the bubble in which a unit speaks; false while it says nothing.
  static bool TryGetTrackedMessageHeight(const World& world, Entity target, float& height);

  /// Hundredths of the full hit points that are missing, rounded up.
  static int GetMissingRepairUnits(float hp, float maxHP);
};

}  // namespace treadline
