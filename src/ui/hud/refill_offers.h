#pragma once

#include "components/enums.h"
#include "engine/engine.h"
#include "engine/text.h"
#include "ui/kit/popup.h"

namespace treadline {

/// Offers what has run out for a video. The game stands still until it is there, or the player does without.
class VideoOfferGUI : public PopupGUI {
 public:
  Ref<Button> VideoButton;
  void Created() override;
  void Show();
  void Hide();
  bool IsVisible() const { return isVisible_; }
  void OnCloseButton() override { Hide(); }

 protected:
  virtual void AskForVideo() = 0;

 private:
  PauseHold pause_;
  bool isVisible_ = false;
};

/// When the repair kits are used up.
class RepairForAdGUI final : public VideoOfferGUI {
 public:
  static void Build(Object& canvas);
  void OnUniverseInitializationCompleted(Universe& universe) override;

 protected:
  void AskForVideo() override;
};

/// When there are not enough shells for a shot, or no smoke.
class BulletForAdGUI final : public VideoOfferGUI {
 public:
  Ref<Image> BulletImage;
  Ref<Label> AmountText, ContentText;
  BulletTypeEnum BulletType{};
  bool IsSmokeSkill = false;
  static void Build(Object& canvas);
  void OnUniverseInitializationCompleted(Universe& universe) override;
  void Show(BulletTypeEnum type, int amount, std::shared_ptr<Sprite> sprite);
  void ShowSmokeSkillRefill(std::shared_ptr<Sprite> sprite);

 protected:
  void AskForVideo() override;

 private:
  void Open(int amount, std::shared_ptr<Sprite> sprite);
};

}  // namespace treadline
