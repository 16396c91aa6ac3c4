#include "stage/things/landing_craft_model.h"

#include <cmath>
#include <numbers>

#include "components/layers.h"
#include "components/level.h"
#include "engine/assets.h"
#include "engine/drawables.h"
#include "engine/physics.h"
#include "game/play/landing.h"
#include "presentation/camera.h"
#include "stage/things/picture.h"
#include "stage/things/sounds.h"

namespace treadline {

namespace {

constexpr float WaySeconds = 4, RampSeconds = 1, OpenRamp = -98;
constexpr float CameraAhead = 6, CameraHeight = 3;  // as it follows a tank

constexpr int BeforeTanks = -5, BehindWorkshop = -10;

/// What is nearer to the viewer than a tank on board, and farther away than the workshop.
class NearSide final : public WorldAuthoringBehaviour {
  void Created() override { order_ = Owner().Find<SpriteDrawable>()->order; }
  void OnFrame() override {
    Owner().Find<SpriteDrawable>()->order = world && HasInGarage(world) ? BehindWorkshop : order_;
  }
  int order_ = 0;
};

AnimationClip::Keys Sampled(float seconds, float (*value)(float share)) {
  constexpr int Steps = 40;
  AnimationClip::Keys keys;
  for (int i = 0; i <= Steps; ++i) {
    const float share = static_cast<float>(i) / Steps;
    keys.emplace_back(share * seconds, value(share));
  }
  return keys;
}

/// Over the river at full speed, slower as the water grows shallow, then onto the bank; there the ramp falls.
std::shared_ptr<AnimationClip> CrossingClip(Vec3 bank) {
  constexpr float Way = 17, CameraLead = 3.5f;
  const auto clip = std::make_shared<AnimationClip>();
  clip->name = "crossing";
  clip->seconds = WaySeconds + RampSeconds;
  const auto left = [](float share) { return std::pow(1 - share, 1.6f); };
  clip->Track(
      {}, [bank](Object& craft, float share) { craft.SetPosition(bank - Vec3(Way * share, 0, 0)); },
      Sampled(WaySeconds, left), false);
  clip->Track(
      "camera spawn",
      [](Object& view, float share) {
        view.SetLocalPosition({CameraAhead + CameraLead * share, CameraHeight, EyeDepth});
      },
      Sampled(WaySeconds, left), false);
  clip->Track(
      "hull",
      [](Object& hull, float height) {
        hull.SetLocalPosition({0, height, 0});
      },
      Sampled(WaySeconds,
              [](float share) {
                constexpr float Waves = 3 * std::numbers::pi_v<float>, Deep = .07f;
                return -Deep * std::sin(share * Waves) * (1 - share);
              }),
      false);
  clip->Track("hull", [](Object& hull, float degrees) { hull.SetAngle(degrees); },
              {{0, 1.2f}, {1, -.3f}, {2, 1.3f}, {3, 0}, {WaySeconds - .2f, 1.1f}, {WaySeconds + .3f, 0}});
  clip->Track("hull/ramp", [](Object& ramp, float degrees) { ramp.SetAngle(degrees); },
              {{0, 0},
               {WaySeconds + .05f, 0},
               {WaySeconds + .72f, OpenRamp},
               {WaySeconds + .82f, OpenRamp + 5},
               {WaySeconds + .94f, OpenRamp}});
  clip->Track("hull/engine", [](Object& engine, float volume) { engine.Find<SoundSource>()->volume = volume; },
              {{0, .75f}, {WaySeconds - 1, .75f}, {WaySeconds, .35f}, {WaySeconds + RampSeconds, 0}});
  clip->Event(WaySeconds, [](Object& craft) { craft.FindChild("hull/ramp")->Find<SoundSource>()->Play(); });
  clip->Event(WaySeconds + RampSeconds, [](Object& craft) { craft.Find<LandingCraftTank>()->OnShoreReached(); });
  return clip;
}

}  // namespace

void AddLandingCraft(Scene& scene, Vec3 bank, Vec3 start) {
  const auto part = [&](const char* name, Object& parent, int order) -> SpriteDrawable& {
    return AddSprite(scene.Create(name, &parent), "landing-craft", std::string("landing-craft-") + name, order);
  };
  constexpr Vec3 Hinge(462 / 104.0f, 14 / 104.0f, 0);
  constexpr float Heard = 45;
  Object& craft = scene.Create("landing craft");
  craft.SetPosition(bank);
  craft.SetLayer(Layers::Solid);
  constexpr float Stern = -4.6f;
  craft.Add<Collider>().SetBox({1, 20}, {Stern, 0});
  Object& hull = scene.Create("hull", &craft);
  part("far", hull, BehindWorkshop);
  SpriteDrawable& ramp = part("ramp", hull, BehindWorkshop);
  ramp.Owner().SetLocalPosition(Hinge);
  ramp.Owner().SetAngle(OpenRamp);
  AddSound(ramp.Owner(), "landing-craft-ramp", Heard);
  SpriteDrawable& near = part("near", hull, BeforeTanks);
  near.Owner().Add<NearSide>();
  part("wash", craft, BeforeTanks + 1).Owner().Add<NearSide>();
  SoundSource& engine = AddSound(scene.Create("engine", &hull), "landing-craft-engine", Heard);
  engine.loop = engine.playOnEnable = true;
  engine.SetEnabled(false);

  Object& view = scene.Create("camera spawn", &craft);
  view.SetLocalPosition({CameraAhead, CameraHeight, EyeDepth});
  Animator& motion = craft.Add<Animator>();
  motion.State("Crossing", CrossingClip(bank));
  motion.SetEnabled(false);
  view.Add<CameraSpawnPoint>().FollowWhileAnimating = motion;

  Object& ashore = scene.Create("spawn");
  ashore.SetPosition(start);
  auto& spawner = craft.Add<Level0PlayerSpawner>();
  spawner.DestinationTransform = scene.Create("tank", &hull);
  spawner.AshoreTransform = ashore;
  spawner.Animators = {motion};
  spawner.Audios = {engine};
  craft.Add<LandingCraftTank>();
}

}  // namespace treadline
