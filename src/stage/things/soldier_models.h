#pragma once

#include <functional>
#include <string_view>

#include "components/prelude.h"

namespace engine {
class Animator;
}

namespace treadline {

/// A soldier made of limbs, standing at the object's place and looking to the right.
struct SoldierFigure {
  Animator& animator;
  Object& aim;  // turns about the shoulder; what he holds hangs on it
  Object& muzzle;
};
SoldierFigure AddSoldier(Object& root, std::string_view uniform, std::string_view weapon, int order);

/// A crewman on his knees who swings a hammer at what lies before him; each blow is told.
void AddHammering(Object& root, std::string_view uniform, int order, std::function<void()> onBlow);

/// Soldiers of all armies and the nest of a rocket launcher.
void RegisterSoldiers();

}  // namespace treadline
