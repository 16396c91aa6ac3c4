#include "ui/hud/ingame_gui.h"

#include "components/level.h"
#include "engine/engine.h"
#include "messages/combat.h"
#include "messages/level.h"
#include "ui/hud/level_buttons.h"

namespace treadline {

void IngameGUI::Created() { childGUIs_ = Owner().FindAllBelow<IGUI>(); }

void IngameGUI::OnCreate(Universe& worlds) {
  UniverseAuthoringBehaviour::OnCreate(worlds);
  World& world = universe.SimulationWorld;
  if (HasInGame(world))
    OnShow();
  else
    OnHide();
  Entity entity = world.CreateEntity();
  entity.Set<IIngameGUI>(Ref<IIngameGUI>(this));
  entity.Set<IngameGUI>(Ref<IngameGUI>(this));
  listening_.push_back(
      world.SubscribeWorldComponentAdded<InGameComponent>([this](const World&, const InGameComponent&) { OnShow(); }));
  listening_.push_back(world.SubscribeWorldComponentRemoved<InGameComponent>(
      [this](const World&, const InGameComponent&) { OnHide(); }));
  listening_.push_back(world.Subscribe<OnPlayerDiedMessage>([this](const OnPlayerDiedMessage&) { OnHide(); }));
  listening_.push_back(world.Subscribe<LevelCompletedMessage>([this](const LevelCompletedMessage&) { OnHide(); }));
}

void IngameGUI::OnShow() {
  Owner().SetActive(true);
  ShowChildren();
}

void IngameGUI::OnHide() {
  HideChildren();
  Owner().SetActive(false);
}

void IngameGUI::ShowChildren() {
  for (IGUI* child : childGUIs_) child->OnShow(universe);
}

void IngameGUI::HideChildren() {
  for (IGUI* child : childGUIs_) child->OnHide(universe);
}

void IngameGUI::HideControls() {
  HideChildren();
  if (auto* pause = Owner().FindBelow<PauseButton>()) pause->Owner().Find<HerpKorvathBridge>()->Show();
}

}  // namespace treadline
