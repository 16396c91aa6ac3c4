#pragma once

#include "components/prelude.h"
#include "engine/camera.h"
#include "engine/scene.h"

// For drawings that go with the camera.

namespace treadline {

/// Units of the road from side to side of the view, for a camera that stands so far before it.
float ViewWidth(const Camera& camera, float eyeDepth);
/// From 0 in a run to 1 in the workshop, inside of which nothing grows and no leaf falls.
float ClosenessOf(const Camera& camera);
/// Sets a picture to a place counted from the middle of the view. A blow that turns the view turns the picture as well:
/// corners never show, and what stands upright on the screen is drawn several times as fast.
void HangOn(const Camera& camera, Object& picture, Vec2 place);

}  // namespace treadline
