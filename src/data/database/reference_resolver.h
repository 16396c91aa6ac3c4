#pragma once

#include <map>
#include <memory>
#include <vector>

#include "components/enums.h"
#include "engine/assets.h"

namespace treadline {

/// The paint of each campaign's tanks. All tanks of a campaign share it, so that a camouflage is put on once for all.
class ReferenceResolver {
 public:
  using Materials = std::map<CampaignTypeEnum, std::vector<std::shared_ptr<engine::Material>>>;
  struct MaterialReferencePerSetting {
    CampaignTypeEnum CampaignType;
    std::vector<engine::AssetRef<engine::Material>> MaterialReferences;
  };
  std::vector<MaterialReferencePerSetting> CampaignTankMaterials;

  /// The one that the running engine keeps.
  static ReferenceResolver& Instance();

  /// Starts every load; they arrive in the order in which they finish.
  void LoadMaterials();
  bool AreMaterialsLoaded() const;
  /// Grows while materials arrive. A copy keeps its materials, even after a release.
  std::shared_ptr<const Materials> MaterialMap() const { return materials_; }
  void ReleaseMaterials();

 private:
  std::shared_ptr<Materials> materials_ = std::make_shared<Materials>();
};

/// Asset key of the paint of a campaign's tanks.
std::string TankPaintKey(CampaignTypeEnum campaign);

/// Tells the engine how the paints are made and which campaign has which. Once, before the first question.
void RegisterTankPaints();

}  // namespace treadline
