#include "data/database/reference_resolver.h"

#include <algorithm>

#include "core/name_of.h"
#include "ecs/errors.h"
#include "engine/engine.h"
#include "engine/texture.h"

namespace treadline {

using namespace engine;

ReferenceResolver& ReferenceResolver::Instance() {
  return Engine::Current().Get<Assets>().Settings<ReferenceResolver>();
}

void ReferenceResolver::LoadMaterials() {
  for (MaterialReferencePerSetting& setting : CampaignTankMaterials) {
    (*materials_)[setting.CampaignType];  // creates the list, which stays empty if no material can be loaded
    for (AssetRef<Material>& reference : setting.MaterialReferences) {
      reference.Load();
      reference.OnDone([materials = materials_, campaign = setting.CampaignType](const AssetRef<Material>& loaded) {
        if (const std::shared_ptr<Material> material = loaded.Get())
          (*materials)[campaign].push_back(material);
        else
          ecs::Log("ReferenceResolver", "No material " + loaded.Key(), ecs::LogKind::AlwaysError);
      });
    }
  }
}

bool ReferenceResolver::AreMaterialsLoaded() const {
  return std::ranges::all_of(CampaignTankMaterials, [](const MaterialReferencePerSetting& setting) {
    return std::ranges::all_of(setting.MaterialReferences, [](const AssetRef<Material>& material) {
      return material.IsValid() && material.IsDone();
    });
  });
}

void ReferenceResolver::ReleaseMaterials() {
  for (MaterialReferencePerSetting& setting : CampaignTankMaterials)
    for (AssetRef<Material>& material : setting.MaterialReferences) material.Release();
}

std::string TankPaintKey(CampaignTypeEnum campaign) { return "paint-" + std::string(NameOf(campaign)); }

static std::shared_ptr<Material> MakeTankPaint(const std::string& key) {
  const auto paint = std::make_shared<Material>();
  paint->name = key;
  paint->shader = "Tank";
  return paint;
}

/// Registers one material for the tanks of each campaign.
void RegisterTankPaints() {
  constexpr EnumNames Campaigns = NamesOf(CampaignTypeEnum());
  ReferenceResolver resolver;
  for (int32_t number = 1; !Campaigns.NameOf(number).empty(); ++number) {  // 0 is `None`
    const auto campaign = static_cast<CampaignTypeEnum>(number);
    const std::string key = TankPaintKey(campaign);
    Engine::Current().Get<Assets>().Provide<Material>(key, [key] { return MakeTankPaint(key); });
    resolver.CampaignTankMaterials.push_back({campaign, {AssetRef<Material>(key)}});
  }
  Engine::Current().Get<Assets>().RegisterSettings<ReferenceResolver>([resolver] { return resolver; });
}

}  // namespace treadline
