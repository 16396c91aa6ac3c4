#include "ui/kit/speech.h"

#include "engine/engine.h"
#include "engine/input.h"

namespace treadline {

bool IsTurned(const Button& next) {
  Engine& engine = Engine::Current();
  const Ui& ui = engine.Get<Ui>();
  return engine.Get<Input>().Map("Ui").Find("Turn").PressedNow() && next.CanInteract() && ui.TakesPresses() &&
         ui.Meets(next.Owner(), MiddleOnScreen(*next.Owner().Find<UiRect>()));
}

}  // namespace treadline
