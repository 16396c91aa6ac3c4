#pragma once

#include "components/registration.h"
#include "ecs/component.h"

// The list of all component types, in pieces that compile side by side.
namespace treadline {

/// Makes these types known and tells how many they are.
template <class... Component>
int Register() {
  (ecs::EnsureRegistered<Component>(), ...);
  return sizeof...(Component);
}

void RegisterBattleComponents(ComponentCounts& counts);
void RegisterSceneComponents(ComponentCounts& counts);
void RegisterPlayerComponents(ComponentCounts& counts);
void RegisterTradeComponents(ComponentCounts& counts);

}  // namespace treadline
