#include <array>

#include "stage/scenes/items/item_kind.h"

// "@80 sight church-ruin size=1 turned" stands behind the road; the landscape places it.

namespace treadline {

namespace {

constexpr std::array<std::string_view, 11> Sights{"farmhouse-ruin", "church-ruin", "pole",     "snag",
                                                  "fence",          "stone-wall",  "signpost", "cart",
                                                  "hedgehog",       "wire",        "boulder"};
constexpr LevelItemSetting Settings[] = {{"size", 0.1f, 5}};

}  // namespace

constexpr LevelItemKind SightItem{.Name = "sight",
                                  .Stands = LevelItemPlace::Anywhere,
                                  .Manners = "turned",
                                  .Settings = Settings,
                                  .Check = [](ItemCheck& check) { check.IsOneOf(Sights); }};

}  // namespace treadline
