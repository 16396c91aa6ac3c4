#include "stage/scenes/items/item_kind.h"
#include "stage/things/landing_craft_model.h"

// "@-8.5 landing-craft" lies on the bank of a river before the start pole, after it has brought the tank.

namespace treadline {

namespace {

void CheckLandingCraft(ItemCheck& check) {
  constexpr float Far = -10, Near = -8;  // the tank needs room to start in, and the river to be seen
  if (check.Item.X < Far || check.Item.X > Near) check.Say(0, "the craft lies 8 to 10 units before the start pole");
}

void PlaceLandingCraft(Scene& scene, const LevelPlan& plan, const LevelItem& item) {
  AddLandingCraft(scene, {item.X, plan.HeightAt(item.X), 0}, plan.Start());
}

}  // namespace

constexpr LevelItemKind LandingCraftItem{.Name = "landing-craft",
                                         .Stands = LevelItemPlace::Anywhere,
                                         .IsNamed = false,
                                         .Check = CheckLandingCraft,
                                         .Needs = [](const LevelPlan&, const LevelItem&) -> std::vector<std::string> {
                                           return {"landing-craft", "landing-craft-engine", "landing-craft-ramp"};
                                         },
                                         .Place = PlaceLandingCraft};

}  // namespace treadline
