#include "ui/hud/defeat_gui.h"

#include <chrono>

#include "engine/engine.h"
#include "messages/combat.h"

namespace treadline {

void DefeatGUI::OnCreate(Universe& worlds) {
  ResultGUI::OnCreate(worlds);
  died_ = universe.SimulationWorld.Subscribe<OnPlayerDiedMessage>([this](const OnPlayerDiedMessage&) {
    FillRewards();
    Detach(Present(), "defeat screen");
  });
}

Task<> DefeatGUI::Present() {
  const CancelToken token = AliveToken();
  const double start = Engine::Current().Now().unscaledTime;
  co_await AwaitTank(token);
  const double left = static_cast<double>(Delay) - (Engine::Current().Now().unscaledTime - start);
  const auto rest = std::chrono::milliseconds(static_cast<int>(left * 1000));
  if (left > 0) co_await engine::Delay(rest, Clock::Game, token);
  if (token.Cancelled()) co_return;
  OnShow();
  co_await PlayXp(token);
}

}  // namespace treadline
