/*
 * Registers the loose objects of a level: pickup boxes, an explosive barrel and a rock.
 * RegisterProps ties each record to the sheets it needs and to a builder, which is given an empty
 * root to fill. The builders share AddBody for the physics and AddPicture for the sprite, then
 * attach the record's entity and hand it the body.
 */
#include "stage/props.h"

#include <string>

#include "components/motion.h"
#include "data/database/entity_authoring.h"
#include "data/database/guids.h"
#include "engine/assets.h"
#include "engine/drawables.h"
#include "engine/physics.h"
#include "game/play/pickup.h"
#include "stage/records.h"

namespace treadline {

namespace {

constexpr int PropLayer = 12, PlayerTriggerLayer = 14, PickupLayer = 15;

SpriteDrawable& AddPicture(Object& root, const char* sheet, const char* name, int order) {
  SpriteDrawable& picture = root.Add<SpriteDrawable>();
  picture.sprite = AssetRef<Sprite>(sheet, name).Wait();
  picture.order = order;
  return picture;
}

Body& AddBody(Object& root, int layer, float mass, Vec2 size) {
  root.SetLayer(layer);
  root.SetBlended(true);
  Body& body = root.Add<Body>();
  body.SetMass(mass);
  Collider& shape = root.Add<Collider>();
  // The box is raised by half its height, so the root's origin lies at the foot of the prop: a
  // rock 1.5 high reaches from 0 to 1.5.
  shape.SetBox(size, {0, size.y / 2});
  shape.SetSurface(.9f, .15f);
  return body;
}

struct Box {
  int32_t record;
  const char* picture;
  PickupTypeEnum type;
  // Passed on for each box, but only the armour-piercing kit sets it; the other rows keep Normal.
  BulletTypeEnum bulletType = BulletTypeEnum::Normal;
};
constexpr Box boxes[] = {
    {GUIDConstants::REPAIR_BOX, "pickup-repair", PickupTypeEnum::Repair},
    {GUIDConstants::AMMO_KIT, "pickup-ammo", PickupTypeEnum::Ammo},
    {GUIDConstants::AMMO_KIT_AP, "pickup-ammo-armour", PickupTypeEnum::Ammo, BulletTypeEnum::ArmorPiercer},
    {GUIDConstants::RADIO_BOX, "pickup-radio", PickupTypeEnum::Radio},
    {GUIDConstants::FUEL_BOX, "pickup-fuel", PickupTypeEnum::Fuel},
};

void BuildBox(Object& root, const Box& row) {
  constexpr float Mass = 5;
  Body& body = AddBody(root, PickupLayer, Mass, {1.7f, 1.6f});
  AddPicture(root, "scenery", row.picture, 10);
  // A separate child, because the trigger needs a layer of its own while the root collides as a
  // solid body. It extends 0.25 beyond the box on each side, from 0.2 below the foot to 0.4 above
  // the top.
  Object& reach = root.Home()->Create("reach", &root);
  reach.SetLayer(PlayerTriggerLayer);
  Collider& area = reach.Add<Collider>();
  area.SetBox({2.2f, 2.2f}, {0, .9f});
  area.SetTrigger(true);
  auto& unit = root.Add<EntityAuthoringBehavior>(row.record);
  unit.Listen<Rigidbody2DAuthoringBehaviour>(Rigidbody2DComponent{body});
  unit.Listen<PickupBehaviour>(row.type, row.bulletType);
}

void BuildBarrel(Object& root) {
  constexpr float Mass = 4;  // tanks drive past it, shells do not
  Body& body = AddBody(root, PickupLayer, Mass, {1, 1.45f});
  AddPicture(root, "machines", "barrel-explosive", -9);
  root.Add<EntityAuthoringBehavior>(GUIDConstants::BARREL_EXPLODABLE)
      .Listen<Rigidbody2DAuthoringBehaviour>(Rigidbody2DComponent{body});
}

void BuildRock(Object& root) {
  constexpr float Mass = 60, SecondsOfPushing = 2;
  Body& body = AddBody(root, PropLayer, Mass, {2.4f, 1.5f});
  AddPicture(root, "scenery", "rock", -9);
  auto& unit = root.Add<EntityAuthoringBehavior>(GUIDConstants::ROCK);
  unit.Listen<Rigidbody2DAuthoringBehaviour>(Rigidbody2DComponent{body});
  unit.Listen<RockAuthoringBehaviour>(RockComponent{SecondsOfPushing});
}

}  // namespace

void RegisterProps() {
  for (const Box& row : boxes)
    RegisterRecord(row.record, {"scenery", "effects"}, [row](Object& root) { BuildBox(root, row); });
  RegisterRecord(GUIDConstants::BARREL_EXPLODABLE, {"machines"}, BuildBarrel);
  RegisterRecord(GUIDConstants::ROCK, {"scenery"}, BuildRock);
}

}  // namespace treadline
