#pragma once

#include "authoring/entity_listener.h"

namespace treadline {

/// How a camera shakes. It moves a node of its own below the camera's root, so that it never fights the following.
class CameraShake final : public Component, public IEntityListener {
 public:
  Ref<Object> ShakeNode;
  float ShakeFallOffSpeed = 1, MaxShakeAngle = 6, MaxShakeOffset = 1.5f, PerlinIntensity = 12;
  bool UsePerlinNoise = true;

  void OnLinkEntity(Entity entity) override { entity.Set<CameraShake>(*this); }
};

}  // namespace treadline
