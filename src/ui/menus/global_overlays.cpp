#include "ui/menus/global_overlays.h"

#include "components/layers.h"
#include "engine/engine.h"
#include "engine/templates.h"
#include "presentation/canvases.h"
#include "presentation/screen_fade.h"
#include "ui/kit/screen_parts.h"
#include "ui/menus/back_gui.h"
#include "ui/menus/notification_gui.h"

namespace treadline {

/// Adds an image that covers the whole screen. `GlobalScreenFade` enables it during a fade.
static void BuildScreenFade(Object& root) {
  root.SetLayer(Layers::Interface);
  Canvas& canvas = root.Add<Canvas>();
  canvas.order = ScreenOrder::Fade;
  canvas.SetEnabled(false);
  Image& image = AddStretchedBox(root, "cover").Add<Image>();
  image.color = Ink;
  image.alpha = 0;
  GlobalScreenFade& fade = root.Add<GlobalScreenFade>();
  fade.Canvas = canvas;
  fade.FadeImage = image;
}

void RegisterGlobalOverlays() {
  Engine::Current().Get<Templates>().Register("GlobalScreenFade", {}, BuildScreenFade);
  Engine::Current().Get<Templates>().Register("NotificationGUI", {"interface", "text-icons"}, NotificationGUI::Build);
  Engine::Current().Get<Templates>().Register("AndroidBackGUI", {"interface"}, AndroidBackGUI::Build);
}

}  // namespace treadline
