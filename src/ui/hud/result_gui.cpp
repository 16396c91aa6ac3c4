#include "ui/hud/result_gui.h"

#include <string>

#include "core/numbers.h"
#include "engine/engine.h"
#include "messages/screens.h"
#include "presentation/tank_show.h"

namespace treadline {

void ResultGUI::OnCreate(Universe& worlds) {
  ScreenGUI::OnCreate(worlds);
  XpBar->BindInfo(universe.SimulationWorld);
}

void ResultGUI::OnEntityInitializationCompleted(World simulationWorld) {
  world = simulationWorld;
  OnHide();
}

void ResultGUI::FillRewards() {
  xpReward = HasPlayerXpReward(world) ? GetPlayerXpReward(world) : PlayerXpRewardComponent{1, 0, 0, 1, false, {}};
  enemiesKilled_ = HasGameplayStat(world) ? GetGameplayStat(world).EnemiesKilled : 0;
  const int reward = HasGameplayStatReward(world) ? GetGameplayStatReward(world).SoftCurrency : 0;
  EnemiesKilledValueText->text.Set("0");
  EnemiesKilledRewardText->text.Set(std::to_string(reward));
  XpBar->SetState({xpReward.StartLevel, xpReward.StartXp});
  XpBar->InfoButton->SetInteractable(false);
}

Task<> ResultGUI::AwaitTank(CancelToken token) {
  constexpr double LongestWait = 3;
  const Ref<TankRenderCamera> camera =
      world.HasSingleton<TankRenderCamera>() ? world.GetSingleton<TankRenderCamera>() : Ref<TankRenderCamera>();
  const double end = Engine::Current().Now().unscaledTime + LongestWait;
  const auto isReady = [=] { return !camera || camera->IsStaged() || Engine::Current().Now().unscaledTime > end; };
  if (const bool goesOn = co_await Until(isReady, token); !goesOn) co_return;
  TankImage->texture = camera ? camera->RT : nullptr;
  TankImage->Owner().SetActive(camera && camera->IsStaged());
}

Task<> ResultGUI::PlayXp(CancelToken token) {
  const auto count = [this](float share) {
    EnemiesKilledValueText->text.Set(std::to_string(ToIntSaturating(share * static_cast<float>(enemiesKilled_))));
  };
  co_await XpBar->PlayGain({xpReward.StartLevel, xpReward.StartXp}, xpReward.Xp, count, token);
  if (token.Cancelled()) co_return;
  XpBar->InfoButton->SetInteractable(true);
  const auto reached = PlayerXpUtility::TryGetLevelUp(xpReward);
  if (reached && world) world.Publish(ShowPlayerLevelUpCommand{reached->Level, reached->Premium});
}

}  // namespace treadline
