#pragma once

#include <string>
#include <tuple>
#include <vector>

#include "components/enums.h"
#include "components/prelude.h"

// What a builder of levels works with: which pieces a campaign has, and how often each stands in which level. A piece
// is the name of a template.

namespace treadline {

enum class CampaignLevelGeneratorObjectStateEnum : int32_t { Undefined, Visible, Hidden, Missing };
enum class CampaignLevelTerrainAnchorEnum : int32_t { FromStart, FromEnd };

/// A block of ground and how often it occurs.
struct CampaignLevelTerrain {
  CampaignLevelGeneratorObjectStateEnum Visibility{};
  std::string Terrain;
  int Count = 0;
  bool operator<(const CampaignLevelTerrain& other) const {
    return std::tie(Visibility, Terrain) < std::tie(other.Visibility, other.Terrain);
  }
};

/// An enemy and how often it occurs.
struct CampaignLevelEnemy {
  CampaignLevelGeneratorObjectStateEnum Visibility{};
  std::string Enemy;
  int Count = 0;
  bool operator<(const CampaignLevelEnemy& other) const {
    return std::tie(Visibility, Enemy) < std::tie(other.Visibility, other.Enemy);
  }
};

struct LevelEnemySetup {
  std::string Enemy;
  int Count = 0;
};

/// A block at a fixed place, counted from either end of the level.
struct CampaignLevelFixedTerrain {
  std::string Terrain;
  CampaignLevelTerrainAnchorEnum Anchor{};
  int Offset = 0;
};

struct CampaignLevelData {
  int Id = 0;
  std::string ScenePath;
  int LevelLength = 0, RequiredPower = 0;
  int ThreeStarMaxDamage = 0, TwoStarMaxDamage = 0, StarReferenceMaxHP = 0, UnavoidableStarDamage = 0;
  std::vector<CampaignLevelTerrain> TerrainBlocks;
  std::vector<CampaignLevelFixedTerrain> FixedTerrainBlocks;
  std::vector<CampaignLevelEnemy> Enemies, AdditionalEnemies;

  std::vector<CampaignLevelTerrain> GetAvailableTerrainBlocks() const;
  std::vector<CampaignLevelEnemy> GetAvailableEnemies() const;
  /// Those that occur at all.
  std::vector<CampaignLevelTerrain> GetCountedTerrainBlocks() const;
  /// Those that name a block.
  std::vector<CampaignLevelFixedTerrain> GetFixedTerrainBlocks() const;
};

/// What the levels of a campaign are built of.
struct CampaignLevelDefinition {
  CampaignTypeEnum Campaign{};
  std::string MapScene, StartBlock, EndBlock, BackgroundBlock;
  std::vector<std::string> TerrainBlocks, Enemies, AdditionalEnemies;
};

/// How the distance fades.
struct CampaignSceneSetting {
  enum class Fog : uint8_t { Linear = 1, Exponential, ExponentialSquared };
  Color FogColor;
  Fog FogMode = Fog::Linear;
  float FogStart = 0, FogEnd = 0;
};

/// What stands in every level of a campaign.
struct AdditionalSceneObjects {
  std::vector<std::string> Objects;
};

struct TerrainTemplateStore {
  std::vector<std::string> AvailableTemplates;
};

/// Named groups of pieces of ground.
struct TerrainAssetSorter {
  struct TerrainData {
    std::string Name;
    float Width = 0;
    std::vector<Ref<Object>> Transforms;
  };
  std::vector<TerrainData> TerrainDatas;
};

/// All levels of one campaign.
struct CampaignLevelGenerator {
  CampaignTypeEnum CampaignType{};
  CampaignLevelDefinition LevelDefinition;
  CampaignSceneSetting SceneSetting;
  treadline::AdditionalSceneObjects AdditionalSceneObjects;
  std::vector<CampaignLevelData> Levels;
  bool IsDevGenerator = false;
};

}  // namespace treadline
