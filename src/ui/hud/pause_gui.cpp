#include "ui/hud/pause_gui.h"

#include "components/level.h"
#include "engine/engine.h"
#include "engine/input.h"
#include "messages/level.h"

namespace treadline {

void PauseGUI::Created() {
  ScreenGUI::Created();
  if (LevelDisplayText) LevelDisplayText->Owner().SetActive(Engine::Current().Config().devBuild);
}

void PauseGUI::OnCreate(Universe& worlds) {
  ScreenGUI::OnCreate(worlds);
  const World& world = universe.SimulationWorld;
  added_ =
      world.SubscribeWorldComponentAdded<InPauseComponent>([this](const World&, const InPauseComponent&) { OnShow(); });
  removed_ = world.SubscribeWorldComponentRemoved<InPauseComponent>(
      [this](const World&, const InPauseComponent&) { OnHide(); });
}

void PauseGUI::OnEntityInitializationCompleted(World world) {
  if (HasInPause(world))
    OnShow();
  else
    OnHide();
}

void PauseGUI::OnShow() {
  ScreenGUI::OnShow();
  const Scene* scene = Engine::Current().Get<Scenes>().Active();
  if (LevelDisplayText && scene) LevelDisplayText->text.Set(scene->name);
}

/// The key that paused goes on as well. Whatever is open over the pause closes first.
void PauseGUI::OnLate() {
  const World& world = universe.SimulationWorld;
  if (world && HasInPause(world) && Engine::Current().Get<Input>().TakeBack()) world.Publish(ResumeCommand{});
}

}  // namespace treadline
