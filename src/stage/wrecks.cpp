#include "stage/wrecks.h"

#include <algorithm>
#include <sstream>
#include <string>
#include <vector>

#include "components/aiming.h"
#include "components/motion.h"
#include "components/records.h"
#include "components/unit.h"
#include "data/database/database_world.h"
#include "data/database/entity_authoring.h"
#include "data/database/records.h"
#include "engine/assets.h"
#include "engine/engine.h"
#include "engine/physics.h"
#include "stage/effects.h"
#include "stage/records.h"
#include "stage/tank_look.h"

namespace treadline {

namespace {

constexpr int DebrisLayer = 13;
constexpr float HullMass = 12, TurretMass = 1;

struct WreckRow {
  int64_t guid;
  std::string look, paint;
  bool isEnemy;
};

Collider& AddShape(Object& object, std::vector<Vec2> outline) {
  Collider& shape = object.Add<Collider>();
  shape.SetPolygon(std::move(outline));
  shape.SetSurface(.9f, .1f);
  return shape;
}

void AddFire(Object& hull, Vec2 place) {
  Object& fire = hull.Home()->Create("fire", &hull);
  fire.SetLocalPosition({place, 0});
  AddStream(fire,
            {.sprite = "fx-flame",
             .count = 1,
             .life = .7f,
             .size = 1.1f,
             .growth = .5f,
             .speed = .9f,
             .spread = 12,
             .glow = .6f,
             .colors = {{1, 1, 1, 0}, {1, 1, 1, .95f}, {1, .6f, .4f, 0}},
             .order = 20,
             .box = 1.3f},
            7);
  AddStream(fire,
            {.sprite = "fx-smoke",
             .count = 1,
             .life = 3.2f,
             .size = .9f,
             .growth = 3.2f,
             .speed = 1.5f,
             .spread = 14,
             .gravity = -.2f,
             .spin = 25,
             .colors = {{.16f, .15f, .15f, 0}, {.16f, .15f, .15f, .75f}, {.3f, .3f, .3f, 0}},
             .order = 19,
             .box = .9f},
            4);
}

void BuildWreck(Object& root, const WreckRow& row) {
  const auto text = AssetRef<TextFile>("look-" + row.look).Wait();
  const TankLook look = ReadTankLook(text ? text->text : std::string());
  if (look.wheels.empty()) throw std::runtime_error("no look " + row.look);
  const float side = row.isEnemy ? -1.0f : 1.0f;

  root.SetLayer(DebrisLayer);
  Body& body = root.Add<Body>();
  body.SetMass(HullMass);
  const TankLook::Circle &back = look.wheels.front(), &front = look.wheels.back();
  const float ground = back.place.y - back.radius - .1f;
  std::vector<Vec2> hull{{back.place.x, ground},
                         {front.place.x, ground},
                         {look.sprocket.place.x, look.sprocket.place.y},
                         {look.ring.x, look.ring.y},
                         {look.idler.place.x, look.idler.place.y}};
  for (Vec2& corner : hull) corner.x *= side;
  if (side < 0) std::reverse(hull.begin(), hull.end());
  AddShape(root, std::move(hull));

  Object& model = root.Home()->Create("model", &root);
  model.SetLocalScale({side, 1, 1});
  std::vector<Object*> wheels;
  for (const TankLook::Circle& wheel : look.wheels) {
    Object& object = root.Home()->Create("wheel", &model);
    object.SetLocalPosition({wheel.place, 0});
    wheels.push_back(&object);
  }
  const TankPicture picture = AddTankPicture(model, row.look, "camo-" + row.paint, wheels);
  picture.model.order = -11;
  picture.model.color = {.34f, .31f, .3f, 1};
  picture.turret.SetLayer(DebrisLayer);
  AddShape(picture.turret, {{-1, 0}, {1, 0}, {.8f, .8f}, {-.8f, .8f}});
  picture.turret.Add<Body>().SetMass(TurretMass);
  AddFire(root, look.ring);

  auto& unit = root.Add<EntityAuthoringBehavior>(row.guid);
  unit.Listen<Rigidbody2DAuthoringBehaviour>(Rigidbody2DComponent{body});
  unit.Listen<TankTowerTransformAuthoringBehaviour>(TankTowerTransformComponent{picture.turret});
}

}  // namespace

void RegisterWrecks() {
  const auto table = AssetRef<TextFile>("art/looks-of-models").Wait();
  std::istringstream lines(table ? table->text : std::string());
  for (std::string line; std::getline(lines, line);) {
    std::istringstream words(line);
    std::string name;
    WreckRow row;
    if (!(words >> name >> row.look >> row.paint) || name == "//") continue;
    row.guid = GuidOfRecord(name);
    const Entity record = DatabaseWorld::GetEntityByGUID(row.guid);
    if (!HasAssetReferenceGUID(record) || !HasWreck(record) || row.look.starts_with("cannon")) continue;
    row.isEnemy = row.paint.find("-enemy") != row.paint.npos;
    std::vector<std::string> needs = NeedsOfTankLook(row.look);
    needs.insert(needs.end(), {"camo-" + row.paint, "effects"});
    RegisterRecord(row.guid, std::move(needs), [row](Object& root) { BuildWreck(root, row); });
  }
}

}  // namespace treadline
