#pragma once

#include <vector>

#include "components/prelude.h"

namespace treadline {

class EntityAuthoringBehavior;
struct TankPicture;
struct TankLook;

/// Where a friend in need is seen: right beside the road, on a bank behind it, so that the player's tank, which stops
/// before him, hides no more than his tracks. Mended, he drives down from it and on along the far side.
struct FarSide {
  static constexpr float Bank = 3.1f, Verge = 0.7f, Size = 0.82f;
  static constexpr float HalfBank = 4.2f, Slope = 8;  // how far it is level to each side, and takes to fall off
  /// How high it rises so far from its middle.
  static float BankAt(float away);
};

/// Shows this tank there, with a crewman who hammers at its track until it is mended.
void StandOnFarSide(EntityAuthoringBehavior& unit, const TankPicture& picture, const TankLook& look,
                    const std::vector<Object*>& wheels, std::string_view uniform);

}  // namespace treadline
