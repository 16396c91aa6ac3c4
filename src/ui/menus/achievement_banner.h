#pragma once

#include "authoring/entity_initializer.h"
#include "data/database/achievement_list.h"
#include "engine/assets.h"
#include "engine/text.h"
#include "presentation/herp_element.h"
#include "ui/kit/plate_button.h"

namespace treadline {

/// Names an achievement that was just earned, over whatever scene is open.
class AchievementEarnedGUI final : public UniverseAuthoringBehaviour {
 public:
  Ref<Image> AchievementImage;
  Ref<Label> Text;
  Ref<HerpElement> Herp;
  Ref<PlateButton> CloseButton;

  void OnCreate(Universe& universe) override;
  void Prepare(const AchievementDatabaseEntry& entry);
  /// The picture is there, or there is none.
  bool IsLoaded() const { return picture_.IsDone(); }
  /// In a fight in the lower middle, between joystick and fire button: nothing comes from there.
  void Show(const World& level);
  void Hide() { Herp->Hide(); }
  void SetCloseButtonState(bool isActive) { CloseButton->Owner().SetActive(isActive); }
  /// Keys and gamepads can't reach its button.
  void OnFrame() override;
  bool IsClicked() const { return isClicked_; }
  /// Lets the picture go.
  void Forget();

 private:
  AssetRef<Sprite> picture_;
  bool isClicked_ = false;
};

void RegisterAchievementBanner();

}  // namespace treadline
