#pragma once

#include <vector>

#include "components/prelude.h"

namespace treadline {

class EntityAuthoringBehavior;
struct TankRig;
struct TankLook;

/// The far side of the road, where a buddy (a friendly tank with a broken track) waits on an embankment, so that the
/// player's tank, which stops in front of it, hides only its tracks. Once repaired, the buddy drives down the bank and
/// on along the far side.
struct FarRoadside {
  static constexpr float BankHeight = 3.1f, VergeHeight = 0.7f;  // above the road; the verge is beside the bank
  static constexpr float Scale = 0.82f;                          // at which tanks are drawn there
  static constexpr float HalfBank = 4.2f, Slope = 8;             // half the width of the flat top; width of each slope
  /// Height of the bank at this distance from its middle.
  static float BankHeightAt(float distance);
};

/// Draws the tank on the far side, with a crewman who hammers at its track until the track is repaired.
void DrawOnFarRoadside(EntityAuthoringBehavior& unit, const TankRig& rig, const TankLook& look,
                       const std::vector<Object*>& wheels, std::string_view uniform);

}  // namespace treadline
