#pragma once

#include "components/enums.h"
#include "components/file_reference.h"
#include "components/prelude.h"

namespace treadline {

/// A tank that the player can own, and the player's own one.
FLAG(Tank)
SAVED(Tank)

/// The model of a tank.
struct TankTypeComponent {
  TankTypeEnum Value;
};
COMPONENT(TankType, Value)
SAVED(TankType)

/// What an upgrade makes better.
struct UpgradeTypeComponent {
  UpgradeTypeEnum Value;
};
COMPONENT(UpgradeType, Value)
SAVED(UpgradeType)

/// Step of an upgrade, or number of a level.
struct LevelComponent {
  int Value;
};
COMPONENT(Level, Value)
SAVED(Level)

/// Step of the armour; kept for old data.
struct ArmorLevelComponent {
  int Value;
};
COMPONENT(ArmorLevel, Value)
SAVED(ArmorLevel)

/// Step of the damage; kept for old data.
struct DamageLevelComponent {
  int Value;
};
COMPONENT(DamageLevel, Value)
SAVED(DamageLevel)

/// Step of the engine; kept for old data.
struct EngineLevelComponent {
  int Value;
};
COMPONENT(EngineLevel, Value)
SAVED(EngineLevel)

/// The chosen one among its kind.
FLAG(Selected)
SAVED(Selected)

/// The level to complete before the tank can be bought; 0 or less for none.
struct UnlockLevelComponent {
  int Value;
};
COMPONENT(UnlockLevel, Value)
SAVED(UnlockLevel)

/// Fuel for one run.
struct FuelCostComponent {
  int Value;
};
COMPONENT(FuelCost, Value)
SAVED(FuelCost)

/// Ammunition for one shot.
struct AmmoCostComponent {
  int Value;
};
COMPONENT(AmmoCost, Value)
SAVED(AmmoCost)

/// Number of a camouflage.
struct CamouflageIdComponent {
  int Value;
};
COMPONENT(CamouflageId, Value)
SAVED(CamouflageId)

/// Asset key of the camouflage's pattern.
struct CamouflageAddrTextureLocationComponent {
  SharedText GUID;
};
COMPONENT(CamouflageAddrTextureLocation, GUID)
SAVED(CamouflageAddrTextureLocation)

/// The camouflage's card in the selector.
struct CamouflageAddrSpriteLocationComponent {
  SharedText GUID, SubObjectName;
};
COMPONENT(CamouflageAddrSpriteLocation, GUID, SubObjectName)
SAVED(CamouflageAddrSpriteLocation)

/// The authored files of a camouflage.
struct CamouflageRefComponent {
  FileReference Texture, Sprite;
};
COMPONENT(CamouflageRef, Texture, Sprite)
SAVED(CamouflageRef)

/// Asset key of the tank on show.
struct UIRenderTemplateLocationComponent {
  SharedText GUID;
};
COMPONENT(UIRenderTemplateLocation, GUID)
SAVED(UIRenderTemplateLocation)

/// The authored file of the tank on show.
struct UIRenderTemplateRefComponent {
  FileReference Reference;
};
COMPONENT(UIRenderTemplateRef, Reference)
SAVED(UIRenderTemplateRef)

/// Asset key of the tank on show while it is locked.
struct UIRenderLockedTemplateLocationComponent {
  SharedText GUID;
};
COMPONENT(UIRenderLockedTemplateLocation, GUID)
SAVED(UIRenderLockedTemplateLocation)

/// The authored file of the locked tank on show.
struct UIRenderLockedTemplateRefComponent {
  FileReference Reference;
};
COMPONENT(UIRenderLockedTemplateRef, Reference)
SAVED(UIRenderLockedTemplateRef)

/// Asset key of the destroyed tank on show.
struct UIRenderDeathTemplateLocationComponent {
  SharedText GUID;
};
COMPONENT(UIRenderDeathTemplateLocation, GUID)
SAVED(UIRenderDeathTemplateLocation)

/// The authored file of the destroyed tank on show.
struct UIRenderDeathTemplateRefComponent {
  FileReference Reference;
};
COMPONENT(UIRenderDeathTemplateRef, Reference)
SAVED(UIRenderDeathTemplateRef)

}  // namespace treadline
