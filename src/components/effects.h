#pragma once

#include <map>
#include <memory>
#include <vector>

#include "components/enums.h"
#include "components/prelude.h"
#include "engine/ref.h"

namespace engine {
class Animator;
class Material;
class Particles;
}  // namespace engine

namespace treadline {

/// The animator of the entity's object.
struct AnimatorComponent {
  Ref<Animator> Value;
};
COMPONENT(Animator, Value)

/// The exhaust.
struct EngineSmokeComponent {
  Ref<Particles> Value;
};
COMPONENT(EngineSmoke, Value)

/// Where earth and snow fly up, before and behind a tank.
struct TerrainParticleComponent {
  Ref<Object> Front, Back;
};
COMPONENT(TerrainParticle, Front, Back)

/// The material that snow falls on.
struct SnowMaterialComponent {
  std::shared_ptr<Material> Value;
  int SnowMaterialIndex;
};
COMPONENT(SnowMaterial, Value, SnowMaterialIndex)

/// How much snow lies, from 0 to 1.
struct SnowPercentageComponent {
  float Value;
};
COMPONENT(SnowPercentage, Value)

/// The object's own copies of its materials.
struct RuntimeMaterialsComponent {
  std::vector<std::shared_ptr<Material>> Materials;
};
COMPONENT(RuntimeMaterials, Materials)

/// The tanks' materials of each campaign.
struct MaterialMapComponent {
  std::shared_ptr<const std::map<CampaignTypeEnum, std::vector<std::shared_ptr<Material>>>> Value;
};
COMPONENT(MaterialMap, Value)

/// How richly the game is drawn.
struct GraphicsQualityComponent {
  GraphicsQualityEnum Value;
};
COMPONENT(GraphicsQuality, Value)
SAVED(GraphicsQuality)

}  // namespace treadline
