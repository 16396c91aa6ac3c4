#pragma once

#include <memory>

#include "engine/assets.h"
#include "engine/ui.h"

namespace treadline {

/// Keeps the picture beside it in memory only while it is seen.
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

/// Shows one of two pictures.
class ImageBasedOnState final : public engine::Component {
 public:
  std::shared_ptr<engine::Sprite> OnStateSprite, OffStateSprite;
  void SetState(bool isOn);
};

/// A mark at a share of its parent's width.
class ProgressBar final : public engine::Component {
 public:
  float Percentage() const { return percentage_; }
  void SetPercentage(float percentage);

 private:
  float percentage_ = 0;
};

}  // namespace treadline
