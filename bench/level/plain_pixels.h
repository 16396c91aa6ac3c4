#pragma once

#include <vector>

#include "engine/camera.h"
#include "engine/drawables.h"
#include "engine/engine.h"
#include "engine/scene.h"

namespace treadline {

/// How often a picture fills the screen: with what hides all that lies behind it, and with what lets it shine through.
struct Screens {
  float opaque = 0, blended = 0;
};
/// The picture that is on the screen, layer by layer.
Screens CountScreens();

/// As many pixels as another picture has, in upright pictures of their own size and colour. Nothing can cost less.
class PlainPixels {
 public:
  PlainPixels();
  void DrawLike(Screens screens);
  void Draw();

 private:
  void Cover(float screens, uint8_t alpha, std::vector<engine::SpriteDrawable*>& pictures);

  engine::Scene& scene_ = engine::Engine::Current().Get<engine::Scenes>().Open("plain");
  engine::Camera& camera_ = scene_.Create("camera").Add<engine::Camera>();
  std::vector<engine::SpriteDrawable*> opaque_, blended_;
};

}  // namespace treadline
