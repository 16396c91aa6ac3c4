#pragma once

#include <cstdint>

#include "components/enums.h"

namespace treadline {

/// The sound of a hit on this part; 0 for those that sound like any other.
inline int64_t SoundOfHitZone(HitZoneEnum zone) {
  constexpr int64_t NeckHit = 220;
  return zone == HitZoneEnum::Neck ? NeckHit : 0;
}

}  // namespace treadline
