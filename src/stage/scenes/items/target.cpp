#include <algorithm>
#include <array>

#include "components/layers.h"
#include "data/database/entity_authoring.h"
#include "data/database/guids.h"
#include "engine/assets.h"
#include "engine/drawables.h"
#include "engine/physics.h"
#include "stage/scenes/items/item_kind.h"
#include "stage/things/picture.h"
#include "ui/hud/objectives.h"

// "@80 target drums" is scenery that a shell destroys. Tanks drive past it. It belongs to the goal before it.

namespace treadline {

namespace {

struct Target {
  std::string_view name;
  const char *sheet, *picture;
  float scale;
  Vec2 size;  // of what shells hit
};
constexpr std::array Targets{Target{"drums", "desert", "drums-desert", 1, {2.6f, 1.9f}},
                             Target{"depot", "fuel-depot", "fuel-depot", .5f, {6, 2.8f}},
                             Target{"plane", "pacific", "plane-parked-pacific", .8f, {6.4f, 2.2f}}};

const Target& TargetOf(const LevelItem& item) {
  return *std::ranges::find(Targets, std::string_view(item.Words[0].Text), &Target::name);
}

void CheckTarget(ItemCheck& check) {
  std::array<std::string_view, Targets.size()> names;
  std::ranges::transform(Targets, names.begin(), &Target::name);
  check.IsOneOf(names);
}

void PlaceTarget(Scene& scene, const LevelPlan& plan, const LevelItem& item) {
  constexpr int BehindTanks = -13;
  const Target& target = TargetOf(item);
  Object& object = scene.Create("target");
  object.SetPosition({item.X, plan.HeightAt(item.X) + .05f, 0});
  object.SetLayer(Layers::Pickup);
  Collider& shape = object.Add<Collider>();
  shape.SetBox(target.size, {0, target.size.y / 2});
  Object& look = scene.Create("picture", &object);
  look.SetLocalScale({target.scale, target.scale, 1});
  AddSprite(look, target.sheet, target.picture, BehindTanks);
  auto& scenery = object.Add<EntityAuthoringBehavior>().Listen<DestroyableObject>();

  ObjectiveTrigger* goal = nullptr;
  for (const Object* root : scene.Roots())
    if (auto* found = root->Find<ObjectiveTrigger>()) goal = found;
  if (goal) goal->Members.emplace_back(scenery);
}

}  // namespace

constexpr LevelItemKind TargetItem{.Name = "target",
                                   .Check = CheckTarget,
                                   .Needs = [](const LevelPlan&, const LevelItem& item) -> std::vector<std::string> {
                                     std::vector<std::string> needs =
                                         NeedsOfRecord(GUIDConstants::DEATH_EXPLOSION_EFFECT);
                                     needs.emplace_back(TargetOf(item).sheet);
                                     return needs;
                                   },
                                   .Place = PlaceTarget};

}  // namespace treadline
