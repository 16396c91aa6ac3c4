#pragma once

#include <memory>

#include "engine/assets.h"
#include "engine/ui.h"

namespace treadline {

/// Keeps the sprite of the `Image` on the same object in memory only while this component is enabled.
class ImageSpriteReference final : public engine::Component {
 public:
  explicit ImageSpriteReference(engine::AssetRef<engine::Sprite> sprite) : SpriteReference(std::move(sprite)) {}
  engine::AssetRef<engine::Sprite> SpriteReference;
  void Load();
  void UnLoad();
  bool IsDone() const { return SpriteReference.IsDone(); }
  void Enabled() override { Load(); }
  void Disabled() override { UnLoad(); }
};

/// Switches the `Image` on the same object between two sprites.
class ImageBasedOnState final : public engine::Component {
 public:
  std::shared_ptr<engine::Sprite> OnStateSprite, OffStateSprite;
  void SetState(bool isOn);
};

/// Positions its object at a fraction of its parent's width, from 0 to 1: the marker of a progress bar.
class ProgressBar final : public engine::Component {
 public:
  float Percentage() const { return percentage_; }
  void SetPercentage(float percentage);

 private:
  float percentage_ = 0;
};

}  // namespace treadline
