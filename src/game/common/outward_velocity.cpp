#include "game/common/outward_velocity.h"

#include "components/driving.h"
#include "components/motion.h"
#include "engine/physics.h"

namespace treadline {

namespace {

void StopBody(Body& body, float direction) {
  const Vec2 velocity = body.Velocity();
  if (velocity.x * direction > 0) body.SetVelocity({0, velocity.y});
}

}  // namespace

void OutwardVelocityUtility::Stop(Entity entity, float direction) {
  if (HasRigidbody2D(entity) && GetRigidbody2D(entity).Value) StopBody(*GetRigidbody2D(entity).Value.Get(), direction);
  if (!HasWheels(entity)) return;
  for (const Ref<Body>& wheel : GetWheels(entity).Value) {
    if (!wheel) continue;
    StopBody(*wheel.Get(), direction);
    if (wheel->Spin() * direction < 0) wheel->SetSpin(0);  // clockwise rolls to the right
  }
}

}  // namespace treadline
