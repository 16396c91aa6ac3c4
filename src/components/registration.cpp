#include "components/registration.h"

#include "components/registration_lists.h"

namespace treadline {

ComponentCounts RegisterComponents() {
  ComponentCounts counts;
  // What a battle needs in every frame comes first: queries test the first few dozen types fastest.
  RegisterBattleComponents(counts);
  RegisterSceneComponents(counts);
  RegisterPlayerComponents(counts);
  RegisterTradeComponents(counts);
  return counts;
}

}  // namespace treadline
