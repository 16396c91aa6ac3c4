#pragma once

#include "components/date_time.h"
#include "components/enums.h"
#include "components/file_reference.h"
#include "components/prelude.h"

// Components that the game doesn't use.
namespace treadline {

// These are kept for saves, which may contain them.
FLAG(AudioGroup)
SAVED(AudioGroup)
FLAG(Bullet)
SAVED(Bullet)
FLAG(UnlockAllCamouflageReward)
SAVED(UnlockAllCamouflageReward)
FLAG(TargetPrice)
SAVED(TargetPrice)
FLAG(NonStatic)
SAVED(NonStatic)
FLAG(AnalyticsEnabled)
SAVED(AnalyticsEnabled)
FLAG(ConvertToAssetReference)
SAVED(ConvertToAssetReference)
FLAG(Cannon)
SAVED(Cannon)
FLAG(Barrel)
SAVED(Barrel)

struct AudioSourceRefComponent {
  FileReference Reference;
};
COMPONENT(AudioSourceRef, Reference)
SAVED(AudioSourceRef)

struct AttackObjectRefComponent {
  FileReference Reference;
};
COMPONENT(AttackObjectRef, Reference)
SAVED(AttackObjectRef)

struct AttackEffectRefComponent {
  FileReference Reference;
};
COMPONENT(AttackEffectRef, Reference)
SAVED(AttackEffectRef)

struct DeathObjectRefComponent {
  FileReference Reference;
};
COMPONENT(DeathObjectRef, Reference)
SAVED(DeathObjectRef)

struct DeathEffectRefComponent {
  FileReference Reference;
};
COMPONENT(DeathEffectRef, Reference)
SAVED(DeathEffectRef)

struct CaterpillarMaterialIndexComponent {
  int Value;
};
COMPONENT(CaterpillarMaterialIndex, Value)
SAVED(CaterpillarMaterialIndex)

struct BulletImageRefComponent {
  FileReference On, Off, Mini;
};
COMPONENT(BulletImageRef, On, Off, Mini)
SAVED(BulletImageRef)

struct SciencePointComponent {
  int Value;
};
COMPONENT(SciencePoint, Value)
SAVED(SciencePoint)

struct ClaimedOfferComponent {
  OfferTypeEnum OfferType;
  int64_t ShopItemGUID;
  DateTime ClaimedDate;
};
COMPONENT(ClaimedOffer, OfferType, ShopItemGUID, ClaimedDate)
SAVED(ClaimedOffer)

struct RepairPointComponent {
  int Value;
};
COMPONENT(RepairPoint, Value)
SAVED(RepairPoint)

struct RequiredCampaignComponent {
  CampaignTypeEnum RequiredCampaignType;
  int RequiredIndex;
};
COMPONENT(RequiredCampaign, RequiredCampaignType, RequiredIndex)
SAVED(RequiredCampaign)

struct TemplateRefComponent {
  FileReference Reference;
  bool DontIncludeInBuild;
};
COMPONENT(TemplateRef, Reference, DontIncludeInBuild)
SAVED(TemplateRef)

struct EditorSerializedVersionComponent {
  int Value;
};
COMPONENT(EditorSerializedVersion, Value)
SAVED(EditorSerializedVersion)

struct SaveSnapshotGroupComponent {
  SharedText Value;
};
COMPONENT(SaveSnapshotGroup, Value)
SAVED(SaveSnapshotGroup)

struct ShopDiscountComponent {
  float Value;
};
COMPONENT(ShopDiscount, Value)
SAVED(ShopDiscount)

struct CalculatedDiscountPercentageComponent {
  float Value;
};
COMPONENT(CalculatedDiscountPercentage, Value)
SAVED(CalculatedDiscountPercentage)

struct DisplayedDiscountPercentageComponent {
  float Value;
};
COMPONENT(DisplayedDiscountPercentage, Value)
SAVED(DisplayedDiscountPercentage)

struct ShopItemDescriptionComponent {
  SharedText Name, DummyPrice;
};
COMPONENT(ShopItemDescription, Name, DummyPrice)
SAVED(ShopItemDescription)

struct InAppIdComponent {
  SharedText Value;
};
COMPONENT(InAppId, Value)
SAVED(InAppId)

struct ArmorLevelComponent {
  int Value;
};
COMPONENT(ArmorLevel, Value)
SAVED(ArmorLevel)

struct DamageLevelComponent {
  int Value;
};
COMPONENT(DamageLevel, Value)
SAVED(DamageLevel)

struct EngineLevelComponent {
  int Value;
};
COMPONENT(EngineLevel, Value)
SAVED(EngineLevel)

struct CamouflageRefComponent {
  FileReference Texture, Sprite;
};
COMPONENT(CamouflageRef, Texture, Sprite)
SAVED(CamouflageRef)

struct UIRenderTemplateRefComponent {
  FileReference Reference;
};
COMPONENT(UIRenderTemplateRef, Reference)
SAVED(UIRenderTemplateRef)

struct UIRenderLockedTemplateRefComponent {
  FileReference Reference;
};
COMPONENT(UIRenderLockedTemplateRef, Reference)
SAVED(UIRenderLockedTemplateRef)

struct UIRenderDeathTemplateRefComponent {
  FileReference Reference;
};
COMPONENT(UIRenderDeathTemplateRef, Reference)
SAVED(UIRenderDeathTemplateRef)

struct TagComponent {
  TagEnum Value;
};
COMPONENT(Tag, Value)
SAVED(Tag)

// These are not saved.
FLAG(EnablePlayerAimInput)
FLAG(DontConsumeBullet)
FLAG(DisablePlayerMovementInput)
FLAG(DisablePlayerAttackInput)
FLAG(InOptions)
FLAG(RequireDarkness)
FLAG(TutorialStepCompleted)
FLAG(Serialize)
FLAG(ConnectingToStore)
FLAG(OfferwallLoading)
FLAG(Button)
FLAG(Canvas)

struct MediationPlatformComponent {
  SharedText Value;
};
WORLD_COMPONENT(MediationPlatform, Value)

struct InAppLocalizedPriceStringComponent {
  SharedText Value;
};
COMPONENT(InAppLocalizedPriceString, Value)

struct ShowComponent {
  float Value;
};
COMPONENT(Show, Value)

struct HideComponent {
  float Value;
};
COMPONENT(Hide, Value)

}  // namespace treadline
