#include "report.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdio>
#include <map>
#include <numeric>
#include <vector>

#include "curve.h"
#include "game/common/levels.h"
#include "jobs.h"
#include "run.h"

using treadline::Player;

namespace {

constexpr float LongestRest = 12;  // seconds without anything to do; 8 are right, but for one view in each level

constexpr std::string_view NameOf(Player hand) {
  return hand == Player::Gunner ? "gunner" : hand == Player::Person ? "person" : "masher";
}

/// What the runs of one hand through one level come to.
struct Summary {
  Summary(Player player, std::span<const RunRecord> all) : hand(player), runs(all) {
    for (const RunRecord& run : runs) {
      wins += run.isWon ? 1 : 0;
      if (run.isWon) stars += static_cast<float>(run.stars);
      if (!run.isWon) ++killers[run.isOver ? fmt::format("{} at {:.0f}", run.killer.data(), run.x) : "a crash"];
    }
    if (wins > 0) stars /= static_cast<float>(wins);
  }
  template <class Value>
  float Mean(Value RunRecord::*value) const {
    const auto add = [&](float sum, const RunRecord& run) { return sum + static_cast<float>(run.*value); };
    return std::accumulate(runs.begin(), runs.end(), 0.0f, add) / static_cast<float>(runs.size());
  }
  float BusyShare() const { return Mean(&RunRecord::busySeconds) / std::max(Mean(&RunRecord::seconds), 1.0f); }
  float ShareOfWins() const { return static_cast<float>(wins) / static_cast<float>(runs.size()); }

  Player hand;
  std::span<const RunRecord> runs;
  int wins = 0;
  float stars = 0;  // of a win
  std::map<std::string, int> killers;
};

/// What breaks the limits, one line each.
std::vector<std::string> Judge(const LevelText& level, bool isLandmark, const Summary& runs) {
  std::vector<std::string> faults;
  const auto count = static_cast<int>(runs.runs.size());
  const bool isFirst = level.campaign == treadline::CampaignTypeEnum::Ardennek && level.index < 2;
  if (std::ranges::any_of(runs.runs, [](const RunRecord& run) { return !run.isOver; }))
    faults.emplace_back("a run broke off");
  if (runs.hand == Player::Gunner && runs.wins * 4 < count * 3) faults.emplace_back("the gunner loses it");
  if (runs.hand == Player::Person && runs.wins * 4 < count * (isLandmark ? 2 : 3))
    faults.emplace_back("a person loses it");
  if (runs.hand == Player::Person && runs.Mean(&RunRecord::longestEmptySeconds) > LongestRest)
    faults.push_back(fmt::format("nothing to do until {:.0f}", runs.Mean(&RunRecord::emptyUntil)));
  if (runs.hand == Player::Masher && !isFirst && runs.wins * 4 > count) faults.emplace_back("it is won without aiming");
  return faults;
}

/// What happened to one hand, for the author of this level.
void PrintStory(const Summary& runs) {
  std::string text;
  size_t last = 0;
  for (size_t i = 0; i < runs.runs[0].damageByStretch.size(); ++i) {
    float sum = 0;
    for (const RunRecord& run : runs.runs) sum += run.damageByStretch.at(i);
    text += fmt::format(" {:.0f}", sum / static_cast<float>(runs.runs.size()));
    if (sum > 0) last = text.size();
  }
  text.resize(last);
  fmt::print("   {}: {:.0f} s, damage on each {:.0f} units:{}", NameOf(runs.hand), runs.Mean(&RunRecord::seconds),
             Stretch, text);
  for (const auto& [killer, times] : runs.killers) fmt::print("; {}x {}", times, killer);
  fmt::print("\n");
}

constexpr const char* Heading =
    "                      gunner  person  masher  stars  time  busy  empty    damage  of limits   kits\n";

void PrintRow(const LevelText& level, bool isLandmark, std::span<const Summary> hands) {
  fmt::print("{:20}", level.name + (isLandmark ? " !" : ""));
  for (const Player hand : {Player::Gunner, Player::Person, Player::Masher}) {
    const auto played = std::ranges::find(hands, hand, &Summary::hand);
    fmt::print("  {:>6}", played == hands.end() ? "-" : fmt::format("{}/{}", played->wins, played->runs.size()));
  }
  const auto person = std::ranges::find(hands, Player::Person, &Summary::hand);
  const Summary& runs = person == hands.end() ? hands[0] : *person;
  const auto budget = treadline::KorvathUtility::TryGetStarThresholds(level.campaign, level.index);
  fmt::print("  {:5.1f} {:3.0f} s {:3.0f} %  {:3.0f} s  {:8.0f}  {:>10} {:5.0f}", runs.stars,
             runs.Mean(&RunRecord::seconds), 100 * runs.BusyShare(), runs.Mean(&RunRecord::longestEmptySeconds),
             runs.Mean(&RunRecord::damage),
             budget ? fmt::format("{}/{}", budget->ThreeStarMaxDamage, budget->TwoStarMaxDamage) : "",
             runs.Mean(&RunRecord::kits));
}

}  // namespace

int PlayLevels(std::span<const LevelText> levels, const PlayWishes& wishes) {
  const auto perHand = static_cast<size_t>(wishes.seeds), perLevel = perHand * wishes.hands.size();
  SharedRow<RunRecord> runs(levels.size() * perLevel);
  DoInProcesses(runs.All().size(), wishes.jobs, [&](size_t i) {
    runs[i] = PlayLevel(levels[i / perLevel], wishes.hands[i % perLevel / perHand], i % perHand + 1);
  });

  constexpr size_t FewLevels = 3;
  size_t faults = 0, won = 0;
  float stars = 0;
  std::vector<CurvePoint> curve;
  fmt::print(Heading);
  for (size_t i = 0; i < levels.size(); ++i) {
    std::vector<Summary> hands;
    for (size_t hand = 0; hand < wishes.hands.size(); ++hand)
      hands.emplace_back(wishes.hands[hand], runs.All().subspan(i * perLevel + hand * perHand, perHand));
    const bool isLandmark = levels[i].Read().IsLandmark;
    PrintRow(levels[i], isLandmark, hands);
    CurvePoint& point = curve.emplace_back(levels[i].name, isLandmark);
    for (const Summary& each : hands) {
      point.wins.at(static_cast<size_t>(each.hand)) = each.ShareOfWins();
      for (const std::string& fault : Judge(levels[i], isLandmark, each)) {
        fmt::print("  {}", fault);
        ++faults;
      }
      if (each.hand != Player::Person) continue;
      point.stars = each.stars;
      stars += each.stars;
      won += each.wins > 0 ? 1 : 0;
    }
    fmt::print("\n");
    for (const Summary& each : hands)
      if (levels.size() <= FewLevels) PrintStory(each);
  }
  if (won > 0)
    fmt::print("A person earns {:.2f} stars a win; 2.1 to 2.6 are right.\n", stars / static_cast<float>(won));
  if (!wishes.curve.empty()) DrawCurve(curve, wishes.curve);
  return faults == 0 ? 0 : 1;
}
