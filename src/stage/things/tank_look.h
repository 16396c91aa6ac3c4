#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/drawables.h"
#include "engine/scene.h"

namespace treadline {

/// Where the parts of a tank's picture belong, in units from its middle on the ground.
struct TankLook {
  struct Circle {
    engine::Vec2 place{};
    float radius = 0;
    std::string sprite;
  };
  engine::Vec2 ring{}, gun{}, muzzle{}, mark{}, roof{};
  Circle idler, sprocket;
  std::vector<Circle> rollers, wheels;
  std::vector<float> sag;                // how far the track hangs through between the upper ones
  std::string paint, turret = "turret";  // the sprite of it
};
/// Nothing has a place when there is no such look.
TankLook LookOfTank(const std::string& name);

/// The same tank without its commander, whose hatch is shut then.
std::string WithoutCommander(const std::string& look);

/// What a picture of this look needs: assets by key.
std::vector<std::string> NeedsOfTankLook(std::string_view name);

/// The track: links on a belt around the running gear. It has rolled as many of them as its material's offset says, and
/// turns the wheels that stand still on the hull: the idler, the rollers and the sprocket, in this order.
class TrackBelt : public engine::Component {
 public:
  static constexpr int TrackMaterial = 1;  // among those of the tank's model
  TrackBelt(const TankLook& look, const std::vector<engine::Object*>& wheels,
            const std::vector<engine::Object*>& turned, std::shared_ptr<engine::Mesh> mesh,
            const engine::Sprite& links);
  void BeforeDraw() override;

 private:
  struct Circle {
    engine::Vec2 place;
    float radius;
    bool operator==(const Circle&) const = default;
  };
  void Draw();
  void AddRow(engine::Vec2 first, engine::Vec2 last, engine::Vec2 along, float pitch, int links);
  void Turn(float way);
  std::vector<Circle> still_, loop_;  // those that are turned; then with the road wheels from front to back
  std::vector<Circle> drawnLoop_;
  float rolled_ = 0;
  std::vector<engine::Ref<engine::Object>> wheels_, turned_;
  std::vector<float> sag_, tangents_;
  std::vector<engine::Vec2> line_;
  std::shared_ptr<engine::Mesh> mesh_;
  engine::Rect uv_;  // of three links in a row
  float height_ = 0;
  float wheelRadius_ = 0;
};

/// What moves in the picture of a tank.
struct TankPicture {
  static constexpr int SnowMaterial = 2;  // of the model; only tanks of the winter have it
  engine::ModelDrawable& model;
  engine::Object &turret, &gun, &barrel, &muzzle;
};

/// Gives the object the picture of a tank. `wheels` are the road wheels in the order of the look.
TankPicture AddTankPicture(engine::Object& root, std::string_view look, std::string_view camouflage,
                           const std::vector<engine::Object*>& wheels);

/// How an enemy waits. The barrel comes down on the player as he is aimed at, so the first shell from afar flies over
/// him.
void RaiseGun(const TankPicture&);

/// The soft shadow on the ground between and under the tracks.
void AddShadow(engine::Object& model, const TankLook&, int order);

/// Paints a sign on the turret: "sign-elite".
void AddSign(const TankPicture&, const TankLook&, const std::string& sign);

}  // namespace treadline
