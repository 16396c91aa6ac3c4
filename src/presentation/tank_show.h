#pragma once

#include <memory>
#include <string>
#include <utility>

#include "authoring/entity_initializer.h"
#include "components/layers.h"
#include "engine/camera.h"
#include "engine/task.h"

namespace treadline {

/// The same model of a tank on show in the paint of a friend.
inline std::string InPaintOfFriend(const SharedText& model) { return model.String() + " of a friend"; }

/// Films the tank that a result screen shows. It sees nothing but its stage, which other cameras don't see.
class TankRenderCamera final : public WorldAuthoringBehaviour {
 public:
  Ref<engine::Camera> Camera;
  std::shared_ptr<DrawTarget> RT;
  void OnCreate(World simulationWorld) override;
  /// Puts the model of a tank on the stage and begins to film.
  void Stage(std::string model) { Detach(StageAsync(std::move(model)), "tank on show"); }
  /// One picture of a model, which leaves the stage again. False when the camera or the model is gone meanwhile.
  Task<bool> Film(std::string model, std::shared_ptr<DrawTarget> picture);
  /// It can be filmed.
  bool IsStaged() const { return isStaged_; }

 private:
  Task<> StageAsync(std::string model);
  bool isStaged_ = false;
};

}  // namespace treadline
