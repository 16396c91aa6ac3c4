#include "report.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdio>
#include <map>
#include <numeric>
#include <vector>

#include "game/common/levels.h"
#include "jobs.h"
#include "run.h"

using treadline::Player;

namespace {

constexpr float LongestRest = 16;  // seconds without an enemy in reach

constexpr std::string_view NameOf(Player hand) {
  return hand == Player::Gunner ? "gunner" : hand == Player::Person ? "person" : "masher";
}

/// What the runs of one hand through one level come to.
struct Summary {
  explicit Summary(std::span<const RunRecord> all) : runs(all) {
    for (const RunRecord& run : runs) {
      wins += run.isWon ? 1 : 0;
      if (run.isWon) stars += static_cast<float>(run.stars);
      if (!run.isWon) ++killers[run.isOver ? fmt::format("{} at {:.0f}", run.killer.data(), run.x) : "a crash"];
    }
    if (wins > 0) stars /= static_cast<float>(wins);
  }
  float Mean(float RunRecord::*value) const {
    const auto add = [&](float sum, const RunRecord& run) { return sum + run.*value; };
    return std::accumulate(runs.begin(), runs.end(), 0.0f, add) / static_cast<float>(runs.size());
  }
  float Kits() const {
    const auto add = [](int sum, const RunRecord& run) { return sum + run.kits; };
    return static_cast<float>(std::accumulate(runs.begin(), runs.end(), 0, add)) / static_cast<float>(runs.size());
  }

  std::span<const RunRecord> runs;
  int wins = 0;
  float stars = 0;  // of a win
  std::map<std::string, int> killers;
};

void PrintDamage(const Summary& runs) {
  std::string text;
  size_t last = 0;
  for (size_t i = 0; i < runs.runs[0].damageByStretch.size(); ++i) {
    float sum = 0;
    for (const RunRecord& run : runs.runs) sum += run.damageByStretch.at(i);
    text += fmt::format(" {:.0f}", sum / static_cast<float>(runs.runs.size()));
    if (sum > 0) last = text.size();
  }
  if (last > 0) fmt::print("          damage on each {:.0f} units:{}\n", Stretch, text.substr(0, last));
}

void Print(const LevelText& level, Player hand, const Summary& runs) {
  const auto budget = treadline::KorvathUtility::TryGetStarThresholds(level.campaign, level.index);
  fmt::print(
      "  {}  {}/{} won  {:.1f} stars  {:3.0f} s  {:2.0f} % fights  {:2.0f} s empty  {:4.0f} of {}/{} damage  {:2.0f} "
      "kits",
      NameOf(hand), runs.wins, runs.runs.size(), runs.stars, runs.Mean(&RunRecord::seconds),
      100 * runs.Mean(&RunRecord::fightingSeconds) / std::max(runs.Mean(&RunRecord::seconds), 1.0f),
      runs.Mean(&RunRecord::longestEmptySeconds), runs.Mean(&RunRecord::damage),
      budget ? budget->ThreeStarMaxDamage : 0, budget ? budget->TwoStarMaxDamage : 0, runs.Kits());
  for (const auto& [killer, times] : runs.killers) fmt::print("  {}x {}", times, killer);
  fmt::print("\n");
  if (hand == Player::Person) PrintDamage(runs);
}

/// What breaks the limits, one line each.
std::vector<std::string> Judge(const LevelText& level, bool isLandmark, Player hand, const Summary& runs) {
  std::vector<std::string> faults;
  const auto count = static_cast<int>(runs.runs.size());
  const bool isFirst = level.campaign == treadline::CampaignTypeEnum::Ardennek && level.index < 2;
  if (std::ranges::any_of(runs.runs, [](const RunRecord& run) { return !run.isOver; }))
    faults.push_back("a run broke off");
  if (hand == Player::Gunner && runs.wins * 4 < count * 3) faults.push_back("the gunner loses it");
  if (hand == Player::Gunner && runs.Mean(&RunRecord::longestEmptySeconds) > LongestRest)
    faults.push_back("the road is empty for too long");
  if (hand == Player::Person && runs.wins * 4 < count * (isLandmark ? 2 : 3)) faults.push_back("a person loses it");
  if (hand == Player::Masher && !isFirst && runs.wins * 4 > count) faults.push_back("it is won without aiming");
  return faults;
}

}  // namespace

int PlayLevels(std::span<const LevelText> levels, std::span<const Player> hands, int seeds, int jobs) {
  const auto perHand = static_cast<size_t>(seeds), perLevel = perHand * hands.size();
  SharedRow<RunRecord> runs(levels.size() * perLevel);
  DoInProcesses(runs.All().size(), jobs, [&](size_t i) {
    runs[i] = PlayLevel(levels[i / perLevel], hands[i % perLevel / perHand], i % perHand + 1);
  });

  std::vector<std::string> faults;
  float stars = 0;
  for (size_t i = 0; i < levels.size(); ++i) {
    fmt::print("{}\n", levels[i].name);
    for (size_t hand = 0; hand < hands.size(); ++hand) {
      const Summary summary(runs.All().subspan(i * perLevel + hand * perHand, perHand));
      Print(levels[i], hands[hand], summary);
      if (hands[hand] == Player::Person) stars += summary.stars;
      for (const std::string& fault : Judge(levels[i], levels[i].Read().IsLandmark, hands[hand], summary))
        faults.push_back(fmt::format("{}: {}", levels[i].name, fault));
    }
  }
  if (std::ranges::find(hands, Player::Person) != hands.end())
    fmt::print("A person earns {:.1f} stars a win; 2.1 to 2.6 are right.\n", stars / static_cast<float>(levels.size()));
  for (const std::string& fault : faults) fmt::print("{}\n", fault);
  return faults.empty() ? 0 : 1;
}
