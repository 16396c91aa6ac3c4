#include "ui/kit/pictures.h"

#include "components/prelude.h"
#include "engine/engine.h"

namespace treadline {

void ImageSpriteReference::Load() {
  Image& image = *Owner().Find<Image>();
  image.sprite = SpriteReference.Wait();
  image.alpha = image.sprite ? 1 : 0;
}

void ImageSpriteReference::UnLoad() {
  Owner().Find<Image>()->sprite = nullptr;
  SpriteReference.Release();
  Detach(Engine::Current().Get<Assets>().ReleaseUnused(), "picture");
}

void ImageBasedOnState::SetState(bool isOn) {
  if (auto* image = Owner().Find<Image>()) image->sprite = isOn ? OnStateSprite : OffStateSprite;
}

void ProgressBar::SetPercentage(float percentage) {
  percentage_ = percentage;
  UiRect& rect = *Owner().Find<UiRect>();
  rect.anchorMin.x = rect.anchorMax.x = percentage;
  rect.position.x = 0;
}

}  // namespace treadline
