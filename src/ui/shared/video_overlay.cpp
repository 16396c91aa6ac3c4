#include "ui/shared/video_overlay.h"

#include "components/purchases.h"
#include "components/text_keys.h"
#include "ecs/world.h"
#include "ui/kit/touch_button.h"

namespace treadline {

void ConnectingToStoreGUI::Build(Object& canvas) {
  auto [gui, panel] = AddPopupScreen<ConnectingToStoreGUI>(canvas, {900, 380});
  gui.SetCloseLocked(true);
  Object& film = AddPicture(panel, "film", {Middle, {0, 56}, {170, 170}}, "icon-video").Owner();
  film.Add<UIPulsing>().Unscaled = true;
  AddText(panel, {Bottom, {0, 40}, {820, 90}}, TitleStyle(64), LocalizationKeys::rewarded_video_collecting);
}

void ConnectingToStoreGUI::OnUniverseInitializationCompleted(Universe& universe) {
  PopupGUI::OnUniverseInitializationCompleted(universe);
  videoRequested_ = worlds.AppWorld.SubscribeEntityComponentAdded<RewardedVideoRequestComponent>(
      [this](Entity, const RewardedVideoRequestComponent&) { Open(); });
  videoEnded_ = worlds.AppWorld.SubscribeEntityComponentRemoved<RewardedVideoRequestComponent>(
      [this](Entity, const RewardedVideoRequestComponent&) { Close(); });
  if (worlds.AppWorld.HasSingleton<RewardedVideoRequestComponent>()) Open();
}

}  // namespace treadline
