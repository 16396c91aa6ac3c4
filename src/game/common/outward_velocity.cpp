#include "game/common/outward_velocity.h"

#include "components/driving.h"
#include "engine/physics.h"
#include "game/common/unit_parts.h"

namespace treadline {

/// Stops the tank's motion to the right (+1) or to the left (-1), also that of the wheels. It can still drive away.
void OutwardVelocityUtility::Stop(Entity entity, float direction) {
  const auto stopBody = [direction](Body& body) {
    const Vec2 velocity = body.Velocity(), allowed = ClampOutward(velocity, direction);
    if (allowed != velocity) body.SetVelocity(allowed);
  };
  if (Body* body = BodyOf(entity)) stopBody(*body);
  if (!HasWheels(entity)) return;
  for (const Ref<Body>& wheel : GetWheels(entity).Value) {
    if (!wheel) continue;
    stopBody(*wheel.Get());
    const bool rollsOn = wheel->Spin() * direction < 0;  // a negative spin, clockwise, rolls to the right
    if (rollsOn) wheel->SetSpin(0);
  }
}

}  // namespace treadline
