#pragma once

#include <vector>

#include "ui/garage/garage.h"

namespace engine {
class DrawTarget;
}

namespace treadline {

/// A tank of the campaign. The chosen one is in colour and has its name on it; a tap on another one chooses that.
class TankPresentationCardGUI final : public Component {
 public:
  enum class StateType : uint8_t { Uninitialized, NotSelected, Selected };
  StateType State = StateType::Uninitialized;
  Entity DBEntity, PlayerEntity;
  Ref<Label> TankName;
  Ref<Image> TankRenderImage;
  Ref<PlateButton> Button;
  void Draw(bool isSelected);
};

/// The tanks that a campaign offers, in the order of the shop.
class TankPresentationGUI final : public GaragePart<TankPresentationGUI> {
 public:
  Ref<UiRect> TutorialRect;
  Ref<Object> Content;
  std::vector<Ref<TankPresentationCardGUI>> Cards;
  /// Of the chosen tank.
  std::shared_ptr<engine::Texture> SelectedTankTexture;
  static void Build(Object& place);
  TankPresentationCardGUI& AddCard();
};

/// What the chosen tank costs while it is not the player's, or which level opens it.
class GarageTankPurchaseGUI final : public DrawnWidget<GarageTankPurchaseGUI> {
 public:
  Amount Price;
  Ref<PlateButton> PurchaseButton;
  Ref<LocalizedLabel> LockedText;
  static void Build(Object& place);
  void OnShow(Universe& universe) override;

 protected:
  void OnClick() override;

 private:
  World world_;
};

}  // namespace treadline
