#include "stage/things/tank_look.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/engine.h"
#include "engine/texture.h"

using namespace engine;
using namespace treadline;

namespace {

float DistanceToSegment(Vec2 point, Vec2 from, Vec2 to) {
  const Vec2 along = to - from;
  const float fraction = std::clamp(glm::dot(point - from, along) / glm::dot(along, along), 0.0f, 1.0f);
  return glm::distance(point, from + fraction * along);
}

}  // namespace

TEST(TankLook, TheTrackRunsAroundWheelsOfDifferentSizes) {
  Engine engine{{.headless = true}};
  Scene& scene = engine.Get<Scenes>().Open("track");
  Object& hull = scene.Create("hull");
  hull.Add<ModelDrawable>().materials = {nullptr, nullptr};

  TankLook look;
  look.idler = {{-3, 2}, .3f, ""};
  look.sprocket = {{3, 2}, .3f, ""};
  look.wheels = {{{-2, 1}, 1, ""}, {{2, 1}, 1, ""}};
  std::vector<Object*> wheels;
  for (const TankLook::Circle& wheel : look.wheels) {
    wheels.push_back(&scene.Create("wheel", &hull));
    wheels.back()->SetPosition(Vec3(wheel.place, 0));
  }
  Sprite links;
  links.texture = Texture::Make({8, 8, false, std::vector<uint8_t>(256)});
  links.pixels = {{0, 0}, {8, 8}};
  const auto mesh = std::make_shared<Mesh>();
  hull.Add<TrackBelt>(look, wheels, std::vector<Object*>{}, mesh, links).BeforeDraw();

  std::vector<TankLook::Circle> circles = look.wheels;
  circles.insert(circles.end(), {look.idler, look.sprocket});
  ASSERT_FALSE(mesh->vertices.empty());
  for (const TankLook::Circle& wheel : circles) {
    float nearest = 100;
    for (size_t i = 0; i < mesh->vertices.size(); i += 4) {  // a rectangle: its outer side, then its inner side
      const Vec2 front((mesh->vertices[i] + mesh->vertices[i + 3]) / 2.f);
      const Vec2 back((mesh->vertices[i + 1] + mesh->vertices[i + 2]) / 2.f);
      nearest = std::min(nearest, DistanceToSegment(wheel.place, front, back));
    }
    EXPECT_NEAR(nearest, wheel.radius + .1f, .05f) << wheel.place.x;  // the belt is a little outside of the wheel
  }
}
