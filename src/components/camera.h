#pragma once

#include "components/enums.h"
#include "components/prelude.h"
#include "engine/ref.h"

namespace engine {
class Camera;
}

namespace treadline {

/// How quickly the camera catches up with its target.
struct CameraComponent {
  float SmoothTime;
};
COMPONENT(Camera, SmoothTime)
SAVED(Camera)

/// The scene's camera.
struct CameraObjectComponent {
  Ref<Camera> Value;
};
COMPONENT(CameraObject, Value)

/// Whether the camera stands or follows.
struct CameraTypeComponent {
  CameraTypeEnum Value;
};
COMPONENT(CameraType, Value)

/// Where the camera stands in the garage and in a level.
struct CameraDistanceComponent {
  Vec3 GaragePosition, InGamePosition;
};
COMPONENT(CameraDistance, GaragePosition, InGamePosition)

/// Width of the visible world at the usual distance.
struct CameraFrustumComponent {
  float Value;
};
COMPONENT(CameraFrustum, Value)

/// The right edge of the view.
struct CameraRightEdgeComponent {
  float Value;
};
COMPONENT(CameraRightEdge, Value)

/// How strongly the camera shakes.
struct TraumaComponent {
  float Value;
};
COMPONENT(Trauma, Value)

}  // namespace treadline
