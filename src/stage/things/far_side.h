#pragma once

#include <vector>

#include "components/prelude.h"

namespace treadline {

class EntityAuthoringBehavior;
struct TankPicture;
struct TankLook;

/// Where a friend in need is seen: in a bay on the far side of the road and a little ahead, so that the player's tank,
/// which has to come as near as it can, doesn't hide him. Shells find him where he is.
struct FarSide {
  static constexpr float Ahead = 7.2f, Above = 1.65f, Size = 0.86f;
  static constexpr float HalfBay = 5.5f, EndOfBay = 4;  // level ground to each side, and how far it takes to fall off
};

/// Shows this tank there until its track is mended, with a crewman who hammers at it.
void StandOnFarSide(EntityAuthoringBehavior& unit, const TankPicture& picture, const TankLook& look,
                    const std::vector<Object*>& wheels, std::string_view uniform);

}  // namespace treadline
