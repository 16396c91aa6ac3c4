#pragma once

#include "engine/camera.h"
#include "engine/text.h"
#include "ui/garage/garage_parts.h"

namespace treadline {

/// One thing that a run costs.
class RunCostEntryGUI final : public Component {
 public:
  Ref<Image> Icon;
  Ref<Label> Text;
  void SetText(std::string_view text) { Text->text.Set(text); }
  static RunCostEntryGUI& Build(const Amount& cost);
};

/// What one run costs: shells for each shot, fuel for the way.
class TankRunCostGUI final : public GaragePart<TankRunCostGUI> {
 public:
  Ref<RunCostEntryGUI> AmmoEntry, FuelEntry;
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

/// Fuel and shells side by side, as high as given.
void AddRunCost(Object& row, float size);
/// The same on the floor beside the tank.
void AddRunCostPin(Object& floor);

}  // namespace treadline
