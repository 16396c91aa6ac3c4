#include "twins.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "stage/scenes/items/item_kind.h"

namespace {

constexpr float TooAlike = 0.3f;

/// An enemy as the player meets it: what it is, how soon after the last one, and how the ground lies.
struct Fight {
  std::string kind;
  int gap = 0, slope = 0;
};

/// What the player has to deal with, fight or not; nothing for what only lies there.
std::string EncounterOf(const treadline::LevelItem& item) {
  constexpr std::string_view Encounters[] = {"bomber", "bridge", "buddy", "fog", "mines", "rockets", "strike"};
  if (item.Has("walled")) return "wall";
  const bool isOne = IsAgainstPlayer(item) || std::ranges::find(Encounters, item.Kind.Text) != std::end(Encounters);
  return isOne ? item.Kind.Text : "";
}

std::vector<Fight> FightsOf(const treadline::LevelPlan& plan) {
  constexpr float Paired = 14, Near = 30, Uphill = 3;
  std::vector<Fight> fights;
  float last = 0;
  for (const treadline::LevelItem& item : plan.Items) {
    const std::string kind = EncounterOf(item);
    if (kind.empty()) continue;
    const float gap = item.X - last, slope = plan.SlopeAt(item.X);
    last = item.X;
    fights.push_back({kind, gap < Paired ? 0 : gap < Near ? 1 : 2, slope > Uphill ? 1 : slope < -Uphill ? -1 : 0});
  }
  return fights;
}

/// 0 for the same, 1 for nothing in common.
float Difference(const Fight& a, const Fight& b) {
  constexpr float Traits = 3;
  return ((a.kind != b.kind ? 1.0f : 0) + (a.gap != b.gap ? 1.0f : 0) + (a.slope != b.slope ? 1.0f : 0)) / Traits;
}

/// How much must change to make one row of fights of the other, for each fight.
float Distance(const std::vector<Fight>& a, const std::vector<Fight>& b) {
  std::vector<float> row(b.size() + 1);
  for (size_t i = 0; i < row.size(); ++i) row[i] = static_cast<float>(i);
  for (size_t i = 1; i <= a.size(); ++i) {
    float diagonal = std::exchange(row[0], static_cast<float>(i));
    for (size_t j = 1; j <= b.size(); ++j) {
      const float changed = diagonal + Difference(a[i - 1], b[j - 1]);
      diagonal = row[j];
      row[j] = std::min({changed, row[j] + 1, row[j - 1] + 1});
    }
  }
  return row.back() / static_cast<float>(std::max({a.size(), b.size(), size_t{1}}));
}

}  // namespace

Findings FindTwins(std::span<const LevelText> levels) {
  std::vector<std::vector<Fight>> fights;
  for (const LevelText& level : levels) fights.push_back(FightsOf(level.Read()));
  std::vector<float> distances;
  Findings twins;
  for (size_t i = 0; i < levels.size(); ++i) {
    for (size_t j = 0; j < i; ++j) {
      distances.push_back(Distance(fights[i], fights[j]));
      if (distances.back() >= TooAlike) continue;
      ++twins.faults;
      twins.text += fmt::format("{} and {} are alike: {:.2f}\n", levels[j].name, levels[i].name, distances.back());
    }
  }
  if (distances.empty()) return twins;
  std::ranges::nth_element(distances, distances.begin() + static_cast<std::ptrdiff_t>(distances.size() / 2));
  twins.text += fmt::format("{} twins; half of all pairs differ by more than {:.2f}\n", twins.faults,
                            distances[distances.size() / 2]);
  return twins;
}
