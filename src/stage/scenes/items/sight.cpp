#include "stage/scenes/items/item_kind.h"

// "@80 sight church-ruin size=1 turned" stands behind the road; the landscape places it.

namespace treadline {

namespace {

constexpr LevelItemSetting Settings[] = {{"size", 0.1f, 5}};

/// The drawings are those of the campaign's landscapes.
void CheckSight(ItemCheck& check) {
  const std::vector<std::string_view> known(check.Plan.Sights.begin(), check.Plan.Sights.end());
  if (!known.empty() || check.Item.Words.empty()) check.IsOneOf(known);
}

}  // namespace

constexpr LevelItemKind SightItem{.Name = "sight",
                                  .Stands = LevelItemPlace::Anywhere,
                                  .Manners = "turned",
                                  .Settings = Settings,
                                  .Check = CheckSight};

}  // namespace treadline
