#pragma once

#include <vector>

#include "authoring/entity_initializer.h"
#include "authoring/entity_listener.h"
#include "components/prelude.h"
#include "engine/camera.h"
#include "engine/task.h"

namespace treadline {

class CameraPostProcessing;

/// Fades one effect of the camera in with its first setter, and out with the last one.
class PostProcessingEffectController {
 public:
  PostProcessingEffectController(CameraPostProcessing& owner, PostEffects::Effect PostEffects::*effect, float duration)
      : postProcessing_(owner), effect_(effect), duration_(duration) {}
  void TryStart(Entity setter);
  /// At once instead of slowly.
  void TryApply(Entity setter);
  void TryStop(Entity setter);
  /// Whether the quality allows effects. They go on unseen while it does not.
  void SetEnabled(bool enabled);

 private:
  void Want(Entity setter);
  void Refresh();
  void SetIntensity(float share);
  /// Takes over from the fade before it, from where that was.
  Task<> Fade(float direction);

  CameraPostProcessing& postProcessing_;
  PostEffects::Effect PostEffects::*effect_;
  float duration_, currentDuration_ = 0, maxIntensity_ = 0;
  int fades_ = 0;
  bool isMaxIntensityRead_ = false, isActive_ = false, isEnabled_ = false;
  std::vector<Entity> setters_;  // entities that hold the effect
};

/// The effects of the finest quality: light that spills over, dark corners in the garage, grain when a bomber searches.
class CameraPostProcessing final : public Component, public IEntityListener {
 public:
  PostProcessingEffectController FilmGrainController{*this, &PostEffects::grain, 1.0f};
  PostProcessingEffectController VignetteController{*this, &PostEffects::vignette, 0.5f};

  void OnLinkEntity(Entity entity) override { entity.Set<CameraPostProcessing>(*this); }
  void SetEffectEnableState(bool enabled);
  void UpdatePostProcessingValue();
  PostEffects* Effects() const { return camera_ ? &camera_->post : nullptr; }

 private:
  void Created() override { camera_ = Owner().FindBelow<Camera>(); }
  Ref<Camera> camera_;
  bool isEffectEnabled_ = false;
};

/// How the corners of a picture darken: the middle stays light.
struct VignetteSetting {
  engine::Color Color{0, 0, 0, 1};
  Vec2 Center{.5f, .5f};
  float Intensity = 0, Smoothness = 0;
  bool Rounded = false;
  void ApplyToScene(PostEffects& effects) const;
};

/// Gives the camera of its scene the shade of a workshop, which leads the eye to the tank.
class GarageVignetteEffectBehaviour final : public Component, public IUniverseInitializationCompletedListener {
 public:
  explicit GarageVignetteEffectBehaviour(const VignetteSetting& setting) : Setting(setting) {}
  const VignetteSetting Setting;
  void OnUniverseInitializationCompleted(Universe& universe) override;
};

}  // namespace treadline
