#include "data/database/achievement_list.h"

#include <algorithm>

#include "components/text_keys.h"

namespace treadline {

namespace {

using namespace LocalizationKeys;
using enum CampaignTypeEnum;
using Enemy = EnemyTypeEnum;

// New ones go to the end. What falls from the sky counts as a bomb, from either side; pilots only see it more often.
const AchievementDatabaseEntry entries[] = {
    {1, {"achievement-start"}, "achievement-start", achievement_start, AchievementLevelStart{Ardennek, 0}},
    {2, {"achievement-finish"}, "achievement-finish", achievement_finish, AchievementLevelEnd{Ardennek, 0}},
    {3, {"achievement-campaign"}, "achievement-campaign", achievement_campaign, AchievementLevelEnd{Ardennek, 49}},
    {4, {"achievement-upgrade"}, "achievement-upgrade", achievement_upgrade, AchievementUpgradePurchased{1, 1, 2}},
    {5,
     {"achievement-upgrade-full"},
     "achievement-upgrade-full",
     achievement_upgrade_full,
     AchievementUpgradePurchased{1, 3, 0}},
    {6,
     {"achievement-upgrade-two"},
     "achievement-upgrade-two",
     achievement_upgrade_two,
     AchievementUpgradePurchased{2, 3, 0}},
    {7,
     {"achievement-seen-tank"},
     "achievement-seen-tank",
     achievement_seen_tank,
     AchievementSeen{Enemy::Tank, Ardennek, 0}},
    {8,
     {"achievement-seen-cannon"},
     "achievement-seen-cannon",
     achievement_seen_cannon,
     AchievementSeen{Enemy::Cannon, Ardennek, 1}},
    {9,
     {"achievement-seen-barrel"},
     "achievement-seen-barrel",
     achievement_seen_barrel,
     AchievementSeen{Enemy::Barrel, Ardennek, 12}},
    {10,
     {"achievement-seen-bomb"},
     "achievement-seen-bomb",
     achievement_seen_bomb,
     AchievementSeen{Enemy::AirplaneBomb, Ardennek, 18}},
    {11,
     {"achievement-seen-plane"},
     "achievement-seen-plane",
     achievement_seen_plane,
     AchievementSeen{Enemy::Harrowhawk, Ardennek, 18}},
    {12,
     {"achievement-seen-launcher"},
     "achievement-seen-launcher",
     achievement_seen_launcher,
     AchievementSeen{Enemy::RocketLauncher, Ardennek, 6}},
    {13,
     {"achievement-seen-bunker"},
     "achievement-seen-bunker",
     achievement_seen_bunker,
     AchievementSeen{Enemy::Bunker, Pacific, 2}},
    {14, {"achievement-hit-tank"}, "achievement-hit-tank", achievement_hit_tank, AchievementHitBy{Enemy::Tank, 25}},
    {15,
     {"achievement-hit-cannon"},
     "achievement-hit-cannon",
     achievement_hit_cannon,
     AchievementHitBy{Enemy::Cannon, 15}},
    {16,
     {"achievement-hit-barrel"},
     "achievement-hit-barrel",
     achievement_hit_barrel,
     AchievementHitBy{Enemy::Barrel, 5}},
    {17,
     {"achievement-hit-bomb"},
     "achievement-hit-bomb",
     achievement_hit_bomb,
     AchievementHitBy{Enemy::AirplaneBomb, 3}},
    {18,
     {"achievement-hit-plane"},
     "achievement-hit-plane",
     achievement_hit_plane,
     AchievementHitBy{Enemy::AirplaneBomb, 20}},
    {19,
     {"achievement-hit-launcher"},
     "achievement-hit-launcher",
     achievement_hit_launcher,
     AchievementHitBy{Enemy::RocketLauncher, 5}},
    {20,
     {"achievement-hit-bunker"},
     "achievement-hit-bunker",
     achievement_hit_bunker,
     AchievementHitBy{Enemy::Bunker, 10}},
    {21,
     {"achievement-killed-tank"},
     "achievement-killed-tank",
     achievement_killed_tank,
     AchievementKilledBy{Enemy::Tank, 5}},
    {22,
     {"achievement-killed-cannon"},
     "achievement-killed-cannon",
     achievement_killed_cannon,
     AchievementKilledBy{Enemy::Cannon, 3}},
    {23,
     {"achievement-killed-barrel"},
     "achievement-killed-barrel",
     achievement_killed_barrel,
     AchievementKilledBy{Enemy::Barrel, 1}},
    {24,
     {"achievement-killed-bomb"},
     "achievement-killed-bomb",
     achievement_killed_bomb,
     AchievementKilledBy{Enemy::AirplaneBomb, 1}},
    {25,
     {"achievement-killed-plane"},
     "achievement-killed-plane",
     achievement_killed_plane,
     AchievementKilledBy{Enemy::AirplaneBomb, 3}},
    {26,
     {"achievement-killed-launcher"},
     "achievement-killed-launcher",
     achievement_killed_launcher,
     AchievementKilledBy{Enemy::RocketLauncher, 1}},
    {27,
     {"achievement-killed-bunker"},
     "achievement-killed-bunker",
     achievement_killed_bunker,
     AchievementKilledBy{Enemy::Bunker, 1}},
};

}  // namespace

std::span<const AchievementDatabaseEntry> AchievementDatabase::Entries() { return entries; }

const AchievementDatabaseEntry* AchievementDatabase::Find(int id) {
  const auto* found = std::ranges::find(entries, id, &AchievementDatabaseEntry::Id);
  return found == std::end(entries) ? nullptr : found;
}

}  // namespace treadline
