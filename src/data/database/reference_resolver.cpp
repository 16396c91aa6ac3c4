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

/// Starts loading the materials of all campaigns. Each is added to the list of its campaign when it is loaded.
void ReferenceResolver::LoadMaterials() {
  for (MaterialReferencePerSetting& entry : CampaignTankMaterials) {
    const CampaignTypeEnum campaign = entry.CampaignType;
    materials_->try_emplace(campaign);  // an empty list, which stays empty if no material can be loaded
    for (AssetRef<Material>& reference : entry.MaterialReferences) {
      reference.Load();
      reference.OnDone([materials = materials_, campaign](const AssetRef<Material>& loaded) {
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
  using enum CampaignTypeEnum;
  Assets& assets = Engine::Current().Get<Assets>();
  ReferenceResolver materials;
  for (const CampaignTypeEnum campaign : {Ardennek, RussianWinter, Desert, RussianSummer, Pacific}) {
    const std::string key = TankPaintKey(campaign);
    assets.Provide<Material>(key, [key] { return MakeTankPaint(key); });
    materials.CampaignTankMaterials.push_back({campaign, {AssetRef<Material>(key)}});
  }
  assets.RegisterSettings<ReferenceResolver>([materials] { return materials; });  // for `ReferenceResolver::Instance`
}

}  // namespace treadline
