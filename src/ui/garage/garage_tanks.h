#pragma once

#include <vector>

#include "toolbox/visuals.h"
#include "ui/garage/garage_parts.h"

namespace treadline {

/// A tank of the campaign. The chosen one is in colour and has its name on it; a tap on another one chooses that. What
/// is not the player's yet says what it costs, or which level opens it.
class TankPresentationCardGUI final : public Component {
 public:
  enum class StateType : uint8_t { Uninitialized, NotSelected, Selected };
  StateType State = StateType::Uninitialized;
  Entity DBEntity, PlayerEntity;
  Ref<Label> TankName;
  Amount Price;
  Ref<Image> TankRenderImage;
  Ref<PlateButton> Button;
  /// What its tank is filmed on; goes back to the others when the card goes.
  std::shared_ptr<engine::DrawTarget> Film;
  std::shared_ptr<toolbox::RenderTexturePool> Films;
  void Draw(bool isSelected);
  void Destroyed() override;
};

/// The tanks that a campaign offers, in the order of the shop.
class TankPresentationGUI final : public GaragePart<TankPresentationGUI> {
 public:
  Ref<UiRect> TutorialRect;
  Ref<Object> Content;
  Ref<Label> ChosenName;  // beside the way back
  std::vector<Ref<TankPresentationCardGUI>> Cards;
  /// Of the chosen tank.
  std::shared_ptr<engine::Texture> SelectedTankTexture;
  static void Build(Object& place, Object& title);
  TankPresentationCardGUI& AddCard();
};

}  // namespace treadline
