#pragma once

#include <string>
#include <vector>

#include "authoring/entity_initializer.h"
#include "authoring/entity_listener.h"
#include "engine/camera.h"
#include "engine/drawables.h"
#include "presentation/canvases.h"

namespace treadline {

/// The wrecks that lie about in a level from its start. It waits until all are there.
class WreckPlacement final : public WorldAuthoringBehaviour {
 public:
  struct WreckPlacementEntry {
    Vec3 Position;
    Quat Rotation;
    std::string Tank;  // a template
  };
  std::vector<WreckPlacementEntry> Placements;
  void OnCreate(World simulationWorld) override;

 private:
  static Task<> Place(std::vector<WreckPlacementEntry> all, Ref<Object> below, Entity loading);
};

/// A camera for pictures of tanks that the world of its level knows.
class TankPresentationCamera final : public WorldAuthoringBehaviour {
 public:
  Ref<engine::Camera> Camera;
  void OnCreate(World simulationWorld) override;
};

/// An object that is used again leaves no streak from where it was to where it is.
class TrailRendererClearer final : public Component, public IEntityListener {
 public:
  void OnLinkEntity(Entity entity) override;

 private:
  std::vector<Ref<TrailDrawable>> trailRenderers_;
  bool isLinked_ = false;
};

/// Canvases that outlive scenes, one for each layer and kind of scale: the first wish for it decides the rest.
class ScreenSpaceCanvas {
 public:
  static Canvas& Get(int layer, bool isWidthMatch, bool takesPointer, int width = OverlayCanvas::DEFAULT_WIDTH,
                     int height = OverlayCanvas::DEFAULT_HEIGHT);
  static Canvas& DefaultCanvas() { return Get(1000, true, true); }
};

}  // namespace treadline
