#include "ui/garage/garage.h"

#include <algorithm>
#include <cmath>

#include "components/economy.h"
#include "components/level.h"
#include "components/tanks.h"
#include "components/text_keys.h"
#include "components/ui.h"
#include "components/unit.h"
#include "data/player/player_levels.h"
#include "data/player/player_world.h"
#include "ecs/hierarchy.h"
#include "ecs/requires_singleton.h"
#include "ecs/system.h"
#include "engine/engine.h"
#include "game/common/core_entity_utility.h"
#include "game/common/level_difficulty.h"
#include "game/common/level_of_scene.h"
#include "game/common/player_tank.h"
#include "messages/level.h"
#include "messages/screens.h"
#include "presentation/canvases.h"
#include "ui/garage/start_mission.h"
#include "ui/shared/options.h"

namespace treadline {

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
  for (IGUI* child : Owner().FindAllBelow<IGUI>()) child->OnShow(universe);
  SelectForKeys(First);
}

void GarageGUI::OnHide() {
  for (IGUI* child : Owner().FindAllBelow<IGUI>()) child->OnHide(universe);
  isLeaving_ = true;
}

/// It goes when the last panel has left the screen. Until then keys always have a place: stories, lessons and popups
/// leave none behind.
void GarageGUI::OnFrame() {
  const Object* chosen = Engine::Current().Get<Ui>().Selected();
  if (!isLeaving_ && !(chosen && chosen->ActiveInHierarchy())) SelectForKeys(First);
  const auto isSeen = [](const HerpElement* part) { return part->IsVisible() && part->Owner().ActiveInHierarchy(); };
  if (isLeaving_ && std::ranges::none_of(Owner().FindAllBelow<HerpElement>(), isSeen)) Owner().SetActive(false);
}

void GaragePlayGUI::Created() {
  DrawnWidget::Created();
  button_ = Owner().Find<PlateButton>();
  herp_ = Owner().Find<HerpElement>();
  pulsing_ = button_->Face->Find<UIPulsing>();
}

void GaragePlayGUI::OnShow(Universe& universe) {
  world_ = universe.SimulationWorld;
  DrawnWidget::OnShow(universe);
}

void GaragePlayGUI::OnHide(Universe& universe) {
  if (WidgetEntity() != Entity::Dummy) Hide();
  DrawnWidget::OnHide(universe);
}

void GaragePlayGUI::OnClick() { world_.Publish(ShowStartMissionCommand{}); }

void GaragePlayGUI::Show() {
  pulsing_->SetEnabled(true);
  herp_->Show();
}

void GaragePlayGUI::Hide() { herp_->Hide(); }

void GaragePlayGUI::SetInteractable(bool state) {
  button_->SetInteractable(state);
  pulsing_->SetEnabled(state);
  UnlockText->Owner().SetActive(!state);
}

void GaragePlayGUI::SetCoveredByStartMission(bool isCovered) {
  if (isCovered) return Hide();
  Show();
  pulsing_->SetEnabled(button_->CanInteract());
}

/// Greys the way into the fight out while the chosen tank is not the player's.
class GaragePlayDisplaySystem final : public ecs::ExecuteSystem {
 public:
  explicit GaragePlayDisplaySystem(Universe& universe)
      : ExecuteSystem(universe.SimulationWorld),
        playerWorld_(universe.PlayerWorld),
        scenes_(CoreEntityUtility::GetSceneInfoSet(world)),
        play_(*this, world) {
    Steps()
        .Any(world.GetEntities().WhenAdded<PlayerComponent>(), &GaragePlayDisplaySystem::Redraw)
        .Any(playerWorld_.GetEntities().WhenAdded<PurchaseDateComponent>().With<TankComponent>(),
             &GaragePlayDisplaySystem::Redraw)
        .Any(playerWorld_.GetEntities().WhenAdded<SelectedComponent>().With<TankComponent>(),
             &GaragePlayDisplaySystem::Redraw)
        .Answer<DrawComponent>(&GaragePlayDisplaySystem::Draw);
  }

 private:
  void Redraw() { play_.Instance()->Redraw(); }
  void Draw(GaragePlayGUI& play) {
    const Entity tank = FindSelectedTank(playerWorld_, LevelOfScene(scenes_).Campaign);
    play.Show();
    play.SetInteractable(HasPurchaseDate(tank));
  }
  World playerWorld_;
  ecs::EntitySet scenes_;
  ecs::RequiresSingleton<GaragePlayGUI> play_;
};
SYSTEM(GaragePlayDisplaySystem)

Object& AddOwnedSign(Object& parent, const Spot& spot) {
  Image& sign = AddPicture(parent, "owned", spot, "glyph-check");
  sign.color = Better;
  return sign.Owner();
}

PlateButton& AddGarageTool(Object& tools, std::string_view name, std::string_view glyph) {
  return AddPlateButton(tools, name, {Left, {}, {116, 116}}, Plate::Steel, glyph);
}

}  // namespace treadline
