#pragma once

#include "engine/scene.h"

namespace treadline {

/// F2 shows what players never see: how far explosions reach, where strikes fall, where units fight and wake, the road
/// of a map. It hears of the worlds by itself.
void AddGuideView(engine::Object& object);

}  // namespace treadline
