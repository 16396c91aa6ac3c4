#include "data/database/achievement_list.h"

#include <algorithm>

#include "components/text_keys.h"

namespace treadline {

namespace {

using namespace LocalizationKeys;
using enum CampaignTypeEnum;
using engine::TextKey;
using Enemy = EnemyTypeEnum;

/// An achievement whose image has the same name as its id in the platform's game service.
constexpr AchievementDatabaseEntry Entry(int id, std::string_view name, TextKey header, TextKey taskText, auto task) {
  return {id, {name}, name, header, taskText, task};
}

// Add new achievements at the end. `AirplaneBomb` means the bombs of planes, not the shells of artillery strikes.
constexpr AchievementDatabaseEntry entries[] = {
    Entry(1, "achievement-start", achievement_start, achievement_start_task, AchievementLevelStart{Ardennek, 0}),
    Entry(2, "achievement-finish", achievement_finish, achievement_finish_task, AchievementLevelEnd{Ardennek, 0}),
    Entry(3, "achievement-campaign", achievement_campaign, achievement_campaign_task,
          AchievementLevelEnd{Ardennek, 49}),
    Entry(4, "achievement-upgrade", achievement_upgrade, achievement_upgrade_task,
          AchievementUpgradePurchased{1, 1, 2}),
    Entry(5, "achievement-upgrade-full", achievement_upgrade_full, achievement_upgrade_full_task,
          AchievementUpgradePurchased{1, 3, 0}),
    Entry(6, "achievement-upgrade-two", achievement_upgrade_two, achievement_upgrade_two_task,
          AchievementUpgradePurchased{2, 3, 0}),
    Entry(7, "achievement-seen-tank", achievement_seen_tank, achievement_seen_tank_task,
          AchievementSeen{Enemy::Tank, Ardennek, 0}),
    Entry(8, "achievement-seen-cannon", achievement_seen_cannon, achievement_seen_cannon_task,
          AchievementSeen{Enemy::Cannon, Ardennek, 1}),
    Entry(9, "achievement-seen-barrel", achievement_seen_barrel, achievement_seen_barrel_task,
          AchievementSeen{Enemy::Barrel, Ardennek, 12}),
    Entry(10, "achievement-seen-bomb", achievement_seen_bomb, achievement_seen_bomb_task,
          AchievementSeen{Enemy::AirplaneBomb, Ardennek, 18}),
    Entry(11, "achievement-seen-plane", achievement_seen_plane, achievement_seen_plane_task,
          AchievementSeen{Enemy::Harrowhawk, Ardennek, 18}),
    Entry(12, "achievement-seen-launcher", achievement_seen_launcher, achievement_seen_launcher_task,
          AchievementSeen{Enemy::RocketLauncher, Ardennek, 6}),
    Entry(13, "achievement-seen-bunker", achievement_seen_bunker, achievement_seen_bunker_task,
          AchievementSeen{Enemy::Bunker, Pacific, 2}),
    Entry(14, "achievement-hit-tank", achievement_hit_tank, achievement_hit_tank_task,
          AchievementHitBy{Enemy::Tank, 25}),
    Entry(15, "achievement-hit-cannon", achievement_hit_cannon, achievement_hit_cannon_task,
          AchievementHitBy{Enemy::Cannon, 15}),
    Entry(16, "achievement-hit-barrel", achievement_hit_barrel, achievement_hit_barrel_task,
          AchievementHitBy{Enemy::Barrel, 5}),
    Entry(17, "achievement-hit-bomb", achievement_hit_bomb, achievement_hit_bomb_task,
          AchievementHitBy{Enemy::AirplaneBomb, 3}),
    Entry(18, "achievement-hit-plane", achievement_hit_plane, achievement_hit_plane_task,
          AchievementHitBy{Enemy::AirplaneBomb, 20}),
    Entry(19, "achievement-hit-launcher", achievement_hit_launcher, achievement_hit_launcher_task,
          AchievementHitBy{Enemy::RocketLauncher, 5}),
    Entry(20, "achievement-hit-bunker", achievement_hit_bunker, achievement_hit_bunker_task,
          AchievementHitBy{Enemy::Bunker, 10}),
    Entry(21, "achievement-killed-tank", achievement_killed_tank, achievement_killed_tank_task,
          AchievementKilledBy{Enemy::Tank, 5}),
    Entry(22, "achievement-killed-cannon", achievement_killed_cannon, achievement_killed_cannon_task,
          AchievementKilledBy{Enemy::Cannon, 3}),
    Entry(23, "achievement-killed-barrel", achievement_killed_barrel, achievement_killed_barrel_task,
          AchievementKilledBy{Enemy::Barrel, 1}),
    Entry(24, "achievement-killed-bomb", achievement_killed_bomb, achievement_killed_bomb_task,
          AchievementKilledBy{Enemy::AirplaneBomb, 1}),
    Entry(25, "achievement-killed-plane", achievement_killed_plane, achievement_killed_plane_task,
          AchievementKilledBy{Enemy::AirplaneBomb, 3}),
    Entry(26, "achievement-killed-launcher", achievement_killed_launcher, achievement_killed_launcher_task,
          AchievementKilledBy{Enemy::RocketLauncher, 1}),
    Entry(27, "achievement-killed-bunker", achievement_killed_bunker, achievement_killed_bunker_task,
          AchievementKilledBy{Enemy::Bunker, 1}),
};

}  // namespace

std::span<const AchievementDatabaseEntry> AchievementDatabase::Entries() { return entries; }

const AchievementDatabaseEntry* AchievementDatabase::Find(int id) {
  const auto* found = std::ranges::find(entries, id, &AchievementDatabaseEntry::Id);
  return found == std::end(entries) ? nullptr : found;
}

}  // namespace treadline
