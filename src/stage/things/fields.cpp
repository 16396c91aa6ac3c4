#include "stage/things/fields.h"

#include <array>
#include <cmath>
#include <string>

#include "components/layers.h"
#include "engine/assets.h"
#include "engine/drawables.h"
#include "game/world/plants.h"
#include "stage/things/picture.h"

namespace treadline {

namespace {

constexpr const char* Sheet = "russian-summer";

void Lean(Object& plant, float degrees) { plant.SetAngle(degrees); }

Object& AddPlant(Scene& scene, const std::string& name, Vec3 place, float size, Row row, Vec2 stem) {
  constexpr int BehindTanks = -13, BeforeTanks = 8;
  Object& plant = scene.Create(name);
  plant.SetPosition(place);
  plant.SetLocalScale({size, std::abs(size), 1});
  plant.SetLayer(Layers::Scenery);
  AddSprite(plant, Sheet, name, row == Row::Back ? BehindTanks : BeforeTanks);
  Collider& touch = plant.Add<Collider>();
  touch.SetBox(stem, {0, stem.y / 2});
  touch.SetTrigger(true);
  return plant;
}

/// Down quickly, and up again a little.
std::shared_ptr<AnimationClip> BendClip(std::string_view name, float degrees) {
  const auto clip = std::make_shared<AnimationClip>();
  clip->name = name;
  clip->seconds = .7f;
  clip->Track({}, Lean, {{0, 0}, {.28f, degrees}, {.45f, degrees * .86f}, {.7f, degrees * .92f}});
  return clip;
}

}  // namespace

void AddWheat(Scene& scene, Vec3 place, float size, int kind, Row row) {
  constexpr std::array Kinds{"wheat-sheaf-russian-summer-a", "wheat-sheaf-russian-summer-b",
                             "wheat-sheaf-russian-summer-c"};
  constexpr float Flat = 72;
  static const auto right = BendClip(WheatBehaviour::AfterLeftCollision, -Flat),
                    left = BendClip(WheatBehaviour::AfterRightCollision, Flat);
  Object& sheaf = AddPlant(scene, Kinds.at(static_cast<size_t>(kind)), place, size, row, {.2f, 1.4f});
  ClipPlayer& motion = sheaf.Add<ClipPlayer>();
  motion.Add(right);
  motion.Add(left);
  sheaf.Add<WheatBehaviour>();
}

namespace {

void AddSwaying(Scene& scene, const char* name, Vec3 place, float size, Row row, Vec2 stem) {
  static const auto sway = [] {
    auto clip = std::make_shared<AnimationClip>();
    clip->seconds = .6f;
    clip->loop = true;
    clip->Track({}, Lean, {{0, 0}, {.15f, -5}, {.45f, 4}, {.6f, 0}});
    return clip;
  }();
  constexpr float LeastSpeed = .3f;
  Object& flowers = AddPlant(scene, name, place, size, row, stem);
  Animator& motion = flowers.Add<Animator>();
  motion.State("Still", nullptr);
  motion.State("Sway", sway);
  motion.OnBool("Still", NameId("move"), true, "Sway");
  motion.OnBool("Sway", NameId("move"), false, "Still");
  flowers.Add<MovingOnAnimation>().OnStandAnimSpeed = LeastSpeed;
}

}  // namespace

void AddSunflowers(Scene& scene, Vec3 place, float size, Row row) {
  AddSwaying(scene, "sunflowers-russian-summer", place, size, row, {2, 1.4f});
}

void AddReeds(Scene& scene, Vec3 place, float size, Row row) {
  AddSwaying(scene, "reeds-russian-summer", place, size, row, {1.8f, 1.6f});
}

}  // namespace treadline
