/*
 * Sets up a small physics playground with hills, a six-wheeled tank and a bouncing ball.
 * RegisterSandbox registers the two templates and the scene; BuildScene then makes both by the
 * same names, so the names must match. Driver decides on a throttle each frame and applies it to
 * the wheels in the fixed step.
 */
#include "stage/sandbox.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/engine.h"
#include "engine/input.h"
#include "engine/physics.h"
#include "engine/scene.h"
#include "engine/templates.h"

namespace treadline {
namespace {

using namespace engine;

constexpr int HullLayer = 8, WheelLayer = 9, GroundLayer = 11, DebrisLayer = 13;
constexpr float WorldEnd = 100;

float HillAt(float x) {
  return 1.2f * std::sin(x * 0.12f) + 0.5f * std::sin(x * 0.31f + 1) + 0.15f * std::sin(x * 0.9f);
}

std::vector<Vec2> Hills() {
  // The end points, 30 units high and one unit outside the hills, form steep walls that keep
  // things from rolling off.
  std::vector<Vec2> line{{-WorldEnd - 1, 30}};
  for (float x = -WorldEnd; x <= WorldEnd; x += 0.5f) line.push_back({x, HillAt(x)});
  line.push_back({WorldEnd + 1, 30});
  return line;
}

/// Turns the wheels as the player wants; left alone, the tank goes to and fro on its own.
class Driver : public Component {
 public:
  // Filled by BuildTank; the bodies belong to the wheel objects, which are children of the tank.
  std::vector<Body*> wheels;

  void OnFrame() override {
    const float wanted = Engine::Current().Get<Input>().Map("Game").Find("Move").Value().x;
    if (wanted != 0) idleSince_ = Engine::Current().Now().gameTime;
    // A time of 0 means that nobody has steered yet, so the tank sets off at once. Later it waits
    // for three seconds without input.
    const bool alone = Engine::Current().Now().gameTime - idleSince_ > PatienceSeconds || idleSince_ == 0;
    const float x = Owner().Position().x;
    // Turns back once past 50 units from the centre. In between, the last direction stays, so
    // there is no flicker at the border.
    if (std::abs(x) > WorldEnd / 2) patrol_ = x > 0 ? -1.0f : 1.0f;
    throttle_ = alone ? patrol_ : wanted;
  }

  void OnFixedStep() override {
    for (Body* wheel : wheels) {
      // Rolling to the right is a negative spin, hence the minus sign. From rest at full throttle
      // 900 is missing, which asks for 0.09 and is cut to 0.02; the push weakens only within 200
      // of the wanted spin. A throttle of 0 brakes.
      const float missing = -throttle_ * TopSpin - wheel->Spin();
      wheel->AddSpinImpulse(std::clamp(missing * Grip, -Push, Push));
    }
  }

 private:
  static constexpr float TopSpin = 900, Grip = 1e-4f, Push = 0.02f;
  static constexpr double PatienceSeconds = 3;
  float throttle_ = 0, patrol_ = 1;
  double idleSince_ = 0;
};

void BuildTank(Object& root) {
  root.SetLayer(HullLayer);
  Body& hull = root.Add<Body>();
  hull.SetMass(4);
  root.Add<Collider>().SetPolygon({{-1.6f, -0.1f}, {1.5f, -0.1f}, {1.8f, 0.3f}, {1.2f, 0.6f}, {-1.7f, 0.6f}});
  Driver& driver = root.Add<Driver>();
  for (int i = 0; i < 6; ++i) {
    Object& object = root.Home()->Create("wheel", &root);
    object.SetLayer(WheelLayer);
    // Spreads the wheels evenly from -1.5 to 1.5 beneath the hull.
    object.SetLocalPosition({-1.5f + 0.6f * static_cast<float>(i), -0.35f, 0});
    Body& wheel = object.Add<Body>();
    wheel.SetMass(0.3f);
    Collider& tire = object.Add<Collider>();
    tire.SetCircle(0.28f);
    tire.SetSurface(1.2f, 0);
    object.Add<WheelJoint>().Connect(hull, wheel, {0, 1}, 120, 12);
    driver.wheels.push_back(&wheel);
  }
}

void BuildBall(Object& root) {
  root.SetLayer(DebrisLayer);
  root.Add<Body>().SetMass(0.2f);
  Collider& skin = root.Add<Collider>();
  skin.SetCircle(0.4f);
  skin.SetSurface(0.5f, 0.7f);
}

void BuildScene(Scene& scene) {
  Object& ground = scene.Create("ground");
  ground.SetLayer(GroundLayer);
  ground.Add<Collider>().SetGround(Hills());
  Templates& templates = Engine::Current().Get<Templates>();
  // Starting heights are measured from the ground at the same x, so changing the hills does not
  // bury the tank or the ball.
  templates.Make("sandbox tank", {0, HillAt(0) + 1.5f, 0});
  templates.Make("sandbox ball", {6, HillAt(6) + 6, 0});
}

}  // namespace

void RegisterSandbox() {
  Templates& templates = Engine::Current().Get<Templates>();
  templates.Register("sandbox tank", {}, BuildTank);
  templates.Register("sandbox ball", {}, BuildBall);
  Engine::Current().Get<Scenes>().Register("sandbox", {}, BuildScene);
}

}  // namespace treadline
