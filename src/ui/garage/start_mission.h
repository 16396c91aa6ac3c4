#pragma once

#include "components/enums.h"
#include "engine/camera.h"
#include "engine/text.h"
#include "ui/garage/garage.h"

namespace treadline {

/// How many shells of a kind there are; a tap buys more.
class BulletDisplayGUI final : public DrawnWidget<BulletDisplayGUI> {
 public:
  explicit BulletDisplayGUI(BulletTypeEnum type = BulletTypeEnum::Normal) : Type(type) {}
  BulletTypeEnum Type;
  Ref<UiRect> PlusButton;
  Ref<Label> Text;
  void Created() override;
  /// There are too few: the number is red, and what buys more pulses.
  void SetWarning();
  void RemoveWarning();

 private:
  void Warn(bool warns);
  Color defaultColor_;
};
BulletDisplayGUI& AddBulletDisplay(Object& parent, const Spot& spot, BulletTypeEnum type, std::string_view icon);

/// What one run costs: shells for each shot, fuel for the way.
class TankRunCostGUI final : public GaragePart<TankRunCostGUI> {
 public:
  Ref<Label> AmmoEntry, FuelEntry;
  void SetCosts(int ammoCost, int fuelCost, bool hasFuel);
};

/// Follows the ground under the tank, so that it stands on the floor on every screen.
class TankRunCostGroundPin final : public GaragePart<TankRunCostGroundPin> {
 public:
  Vec3 WorldAnchorOffset{};
  void PinTo(Ref<Camera> camera, Vec3 anchor);
  void OnLate() override;

 private:
  Ref<Camera> worldCamera_;
  Vec3 worldAnchor_{};
};
/// The price of a run, on the floor beside the tank.
void AddRunCostPin(Object& floor);

/// The last look before the fight: what it costs, how many shots there are, how hard it will be.
class StartMissionGUI final : public Popup<StartMissionGUI> {
 public:
  Ref<PlateButton> StartButton;
  Ref<UIPulsing> StartButtonPulsing;
  Ref<Image> TankImage;
  Ref<BulletDisplayGUI> Normal, Armor;
  Ref<Label> NormalShotsText, ArmorShotsText, DifficultyText;
  Ref<Object> AmmoRow;

  static void Build(Object& popups);
  /// Grey, and a tap says why.
  void SetStartBlocked(bool isBlocked);
  void OnStartButton();
  void OnCloseButton() override;
};

}  // namespace treadline
