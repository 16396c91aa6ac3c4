#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "components/enums.h"
#include "engine/forward.h"

namespace treadline {

/// A level of a campaign, counted from 0.
struct LevelName {
  CampaignTypeEnum Campaign;
  int Index;
};
/// What "ardennek/1" means; nothing when there is no such level.
std::optional<LevelName> ReadLevelName(std::string_view name);

/// A scene for every level of every campaign.
void RegisterLevels();
/// Why the level can't be read; empty when it can.
std::string ProblemOfLevel(const LevelName& level);

/// Authors may begin further along the road, with nothing left behind the tank.
struct LevelStart {
  float X = 0;
};

struct LevelPlan;
/// What must be loaded before a level can be built.
std::vector<std::string> NeedsOfLevel(const LevelPlan& plan);
void BuildLevel(engine::Scene& scene, const LevelPlan& plan);

}  // namespace treadline
