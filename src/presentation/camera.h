#pragma once

#include <limits>

#include "components/prelude.h"
#include "engine/animation.h"
#include "engine/camera.h"

namespace treadline {

/// So far before the road stand the cameras: seen from afar nothing leans, and the whole view shows 37 units of the
/// road.
inline constexpr float EyeDepth = -240, WholeFieldOfView = 4.444f;
/// Keeps what hears at one depth, wherever its camera goes.
class AudioListenerPositioner final : public Component {
 public:
  float DistanceFromPlane = 0;
  void OnFrame() override;
};
/// Where a camera's sounds are heard: near the road, since they end at 30 units.
Object& AddEar(Object& camera);

/// Stands on a camera that follows: from the tank to where the camera wants to be.
struct FollowOffset {
  Vec3 Value;
};

/// The top of something high that a shell should find; the view rises a little to show it.
struct HighPoint {
  Vec2 Value;
};

/// Where a level's camera begins. With an animation it carries the camera until that is over.
class CameraSpawnPoint final : public Component {
 public:
  Ref<Animator> FollowWhileAnimating;
  void Place(Object& cameraRoot);

 private:
  void OnLate() override;
  Ref<Object> cameraRoot_;
};

/// Shows the same width of the world on every screen; one that is wider than the widest shows more instead of less
/// height.
class CameraAspectRatioFixer final : public Component {
 public:
  static constexpr float ReferenceAspect = 2;  // width by height for which the field of view was chosen
  explicit CameraAspectRatioFixer(float widest = std::numeric_limits<float>::infinity()) : widest_(widest) {}
  /// From 0, as wide as a run needs it, to 1, as near as the tank stands in its workshop; a long one is seen smaller.
  void SetCloseness(float share, float sizeWhenClose = 1);
  float Closeness() const { return closeness_; }

 private:
  void Created() override;
  void Fit();
  Ref<Camera> camera_;
  float authoredView_ = 0, widest_, closeness_ = 0, sizeWhenClose_ = 1;
  Signal<Vec2>::Connection resized_;
};

}  // namespace treadline
