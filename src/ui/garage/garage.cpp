#include "ui/garage/garage.h"

#include <algorithm>

#include "components/level.h"

namespace treadline {

void GarageGUI::Created() {
  childGUIs_ = Owner().FindAllBelow<IGUI>();
  herps_ = Owner().FindAllBelow<HerpElement>();
}

void GarageGUI::OnCreate(Universe& worlds) {
  UniverseAuthoringBehaviour::OnCreate(worlds);
  const World& level = universe.SimulationWorld;
  entered_ = level.SubscribeWorldComponentAdded<InGarageComponent>(
      [this](const World&, const InGarageComponent&) { OnShow(); });
  left_ = level.SubscribeWorldComponentRemoved<InGarageComponent>(
      [this](const World&, const InGarageComponent&) { OnHide(); });
}

void GarageGUI::OnEntityInitializationCompleted(World level) { HasInGarage(level) ? OnShow() : OnHide(); }

void GarageGUI::OnShow() {
  isLeaving_ = false;
  Owner().SetActive(true);
  for (IGUI* child : childGUIs_) child->OnShow(universe);
}

void GarageGUI::OnHide() {
  for (IGUI* child : childGUIs_) child->OnHide(universe);
  isLeaving_ = true;
}

/// It goes when the last panel has left the screen.
void GarageGUI::OnFrame() {
  const auto isSeen = [](const HerpElement* part) { return part->IsVisible() && part->Owner().ActiveInHierarchy(); };
  if (isLeaving_ && std::ranges::none_of(herps_, isSeen)) Owner().SetActive(false);
}

}  // namespace treadline
