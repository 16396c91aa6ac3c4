#include "game/common/player_xp.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "components/player.h"
#include "components/unit.h"
#include "game/common/level_difficulty.h"

namespace treadline {

constexpr std::array Thresholds{480, 749, 1056, 1440, 1747};
constexpr int RepeatingThreshold = 2112;  // for all higher levels

static int Kills(const World& world) { return HasGameplayStat(world) ? GetGameplayStat(world).EnemiesKilled : 0; }

Entity FindPlayer(const World& playerWorld) {
  if (!playerWorld || !playerWorld.HasSingleton<PlayerComponent>()) return Entity::Dummy;
  return playerWorld.GetEntities().With<PlayerComponent>().AsSet().GetFirstEntity();
}

float PlayerXpUtility::Multiplier(LevelDifficultyEnum difficulty) {
  constexpr std::array Multipliers{0.8f, 1.0f, 1.2f, 1.4f, 1.5f};
  return Multipliers[static_cast<size_t>(std::clamp(static_cast<int>(difficulty), 0, 4))];
}

int PlayerXpUtility::XpPerKill(float multiplier) {
  return static_cast<int>(std::nearbyint(BASE_XP_PER_KILL * multiplier));
}

int PlayerXpUtility::RequiredXp(int level) {
  const size_t index = static_cast<size_t>(std::max(level, START_LEVEL) - 1);
  return index < Thresholds.size() ? Thresholds[index] : RepeatingThreshold;
}

int PlayerXpUtility::AddXp(State& state, int gained) {
  int premium = 0;
  state.Xp += std::max(gained, 0);
  while (state.Xp >= RequiredXp(state.Level)) {
    state.Xp -= RequiredXp(state.Level);
    ++state.Level;
    premium += LevelUpReward(state.Level);
  }
  return premium;
}

std::optional<PlayerXpUtility::LevelUp> PlayerXpUtility::TryGetLevelUp(const PlayerXpRewardComponent& reward) {
  State state{reward.StartLevel, reward.StartXp};
  const int premium = AddXp(state, reward.Xp);
  if (state.Level <= reward.StartLevel) return {};
  return LevelUp{state.Level, premium};
}

PlayerXpUtility::State PlayerXpUtility::Read(Entity player) {
  if (!HasPlayerXp(player)) return {};
  return {GetPlayerXp(player).Level, GetPlayerXp(player).Xp};
}

/// Sets the reward for the kills of this run. `difficulty` is empty if it is unknown.
static void SetRewardForKills(World world, PlayerXpUtility::State state,
                              std::optional<LevelDifficultyEnum> difficulty) {
  const float multiplier = difficulty ? PlayerXpUtility::Multiplier(*difficulty) : 1;
  SetPlayerXpReward(world, {.StartLevel = state.Level,
                            .StartXp = state.Xp,
                            .Xp = Kills(world) * PlayerXpUtility::XpPerKill(multiplier),
                            .Multiplier = multiplier,
                            .HasDifficulty = difficulty.has_value(),
                            .Difficulty = difficulty.value_or(LevelDifficultyEnum::Easy)});
}

/// Sets the XP reward for the kills of this run. The player gets more of it in a level that is hard for his tank.
void PlayerXpUtility::SetReward(World world, const World& playerWorld, const ecs::EntitySet& sceneInfo) {
  const auto difficulty = LevelDifficultyUtility::TryGetSceneDifficulty(playerWorld, sceneInfo);
  SetRewardForKills(world, Read(FindPlayer(playerWorld)), difficulty);
}

/// Sets the XP reward of a victory that shows all kinds of rewards (`ShowAllRewards`), so that the player reaches a new
/// level. XP are paid for kills: raises their number until it is enough for that level and half of the next.
void PlayerXpUtility::SetShowcaseReward(World world, const World& playerWorld) {
  constexpr LevelDifficultyEnum Difficulty = LevelDifficultyEnum::Hard;
  const State state = Read(FindPlayer(playerWorld));
  const int neededXp = RequiredXp(state.Level) - state.Xp + RequiredXp(state.Level + 1) / 2;
  const auto xpPerKill = static_cast<float>(XpPerKill(Multiplier(Difficulty)));
  const int neededKills = static_cast<int>(std::ceil(static_cast<float>(neededXp) / xpPerKill));
  if (neededKills > Kills(world)) {
    GameplayStatComponent stat = HasGameplayStat(world) ? GetGameplayStat(world) : GameplayStatComponent{};
    stat.EnemiesKilled = neededKills;
    SetGameplayStat(world, stat);
  }
  SetRewardForKills(world, state, Difficulty);  // for the kills in `GameplayStat`
}

}  // namespace treadline
