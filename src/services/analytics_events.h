#pragma once

#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "engine/services.h"
#include "messages/analytics.h"

// What the game tells its statistics, as names and values. How a value is written is each service's own affair.

namespace treadline {

struct AnalyticsField {
  std::string_view name;
  std::variant<int, bool, std::string> value;
};

/// One event as services know it.
struct AnalyticsRecord {
  std::string_view name;
  std::vector<AnalyticsField> fields;
};

AnalyticsRecord RecordOf(const CampaignLevelStartedAnalyticsEvent&);
AnalyticsRecord RecordOf(const LevelCompletedAnalyticsEvent&);
AnalyticsRecord RecordOf(const ResourceSpentAnalyticsEvent&);
AnalyticsRecord RecordOf(const RewardedVideoAnalyticsEvent&);
AnalyticsRecord RecordOf(const CrossPromotionAnalyticsEvent&);
AnalyticsRecord RecordOf(const SupplyDropClaimedAnalyticsEvent&);
AnalyticsRecord RecordOf(const RateAppAnalyticsEvent&);
AnalyticsRecord RecordOf(const SaveWriteFailedAnalyticsEvent&);
AnalyticsRecord RecordOf(const SaveLoadAnalyticsEvent&);
AnalyticsRecord RecordOf(const SaveDowngradeLoadedAnalyticsEvent&);
AnalyticsRecord RecordOf(const OfferwallShownAnalyticsEvent&);
AnalyticsRecord RecordOf(const OfferwallClaimedAnalyticsEvent&);

/// What every service hears of the player, and what only one that keeps whole profiles does.
std::vector<AnalyticsField> ProfileOf(const PlayerProfileSnapshotAnalyticsEvent&);
std::vector<AnalyticsField> HabitsOf(const PlayerProfileSnapshotAnalyticsEvent&);
AnalyticsField FieldOf(const PlayerPropertyChangedAnalyticsEvent&);

}  // namespace treadline
