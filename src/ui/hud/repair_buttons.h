#pragma once

#include <optional>

#include "authoring/entity_initializer.h"
#include "engine/ui.h"
#include "presentation/herp_element.h"
#include "ui/hud/count_label.h"
#include "ui/hud/reward_badge.h"
#include "ui/kit/touch_button.h"

namespace treadline {

/// Held down, it repairs the tank with the kits that it counts.
class RepairButton final : public WorldAuthoringBehaviour, public IGUI {
 public:
  RefillBadge Refill;
  Ref<Image> Face;
  /// Fills up while the tank is repaired.
  Ref<Image> Ring;
  CountLabel Count{50, 95, 1000};

  static void Build(Object& hud);
  void Created() override;
  void OnCreate(World simulationWorld) override;
  void OnShow(Universe& universe) override;
  void OnHide(Universe& universe) override;
  void Show();
  void Hide();
  /// Grey while the tank drives.
  void SetUnavailable(bool unavailable);
  void SetPulsing(bool pulses);
  /// How much of the repair is done; none while nothing is repaired.
  void SetProgress(std::optional<float> share);

  void Hold(bool isHeld);

 private:
  Entity entity_;
  bool isHeld_ = false;
};

/// Held down, it mends broken tracks: the tank's own, or those of a friend close by.
class CaterpillarRepairButton final : public WorldAuthoringBehaviour, public IGUI {
 public:
  static void Build(Object& hud);
  void Created() override;
  void OnCreate(World simulationWorld) override;
  void OnShow(Universe&) override { isActive_ = true; }
  void OnHide(Universe& universe) override;
  /// The screen is there; whether it is needed is another question.
  bool IsActive() const { return isActive_; }
  bool IsVisible() const { return isVisible_; }
  void SetVisible(bool visible);

  void Hold(bool isHeld);
  bool IsHeld() const { return isHeld_; }
  /// A lesson speaks of it: it can be held while the game stands.
  void SetAwaited(bool isAwaited) { Touched().worksInPause = isAwaited; }

 private:
  TouchButton& Touched() const { return *Owner().FindBelow<TouchButton>(); }
  bool isActive_ = false, isVisible_ = false, isHeld_ = false;
};

}  // namespace treadline
