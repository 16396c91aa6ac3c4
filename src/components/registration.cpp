#include "components/registration.h"

#include "components/registration_lists.h"

namespace treadline {

void RegisterComponents() {
  // What a battle needs in every frame comes first: queries test the first few dozen types fastest.
  RegisterBattleComponents();
  RegisterSceneComponents();
  RegisterPlayerComponents();
  RegisterTradeComponents();
}

}  // namespace treadline
