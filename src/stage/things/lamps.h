#pragma once

#include "engine/scene.h"

namespace treadline {

/// A lamp on a post, which a shell puts out.
void AddLamp(engine::Scene& scene, core::Vec3 foot, float reach);
/// Two small lamps at the front of a vehicle that stands at this object: they show where it is, and little of it.
void AddHeadlamps(engine::Object& vehicle);

}  // namespace treadline
