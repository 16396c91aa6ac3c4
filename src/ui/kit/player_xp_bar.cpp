#include "ui/kit/player_xp_bar.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "components/text_keys.h"
#include "core/numbers.h"
#include "engine/engine.h"
#include "messages/screens.h"

namespace treadline {

namespace {

/// A hitch is not skipped over.
float FrameSeconds() { return std::min(Engine::Current().Now().unscaledDelta, 0.25f); }

float Ratio(int shown, int total) {
  return total <= 0 ? 1 : std::clamp(static_cast<float>(shown) / static_cast<float>(total), 0.0f, 1.0f);
}

}  // namespace

void PlayerXpBarGUI::SetState(PlayerXpUtility::State state) {
  const int required = PlayerXpUtility::RequiredXp(state.Level);
  LevelText->text.Set(std::to_string(state.Level));
  Fill->anchorMax.x = Ratio(state.Xp, required);
  SetValue(state.Xp, required);
}

void PlayerXpBarGUI::SetValue(int xp, int required) {
  ValueText->text.Set(LocalizedText(LocalizationKeys::xp_progress).With("0", xp).With("1", required).Text());
}

void PlayerXpBarGUI::BindInfo(World simulationWorld) {
  if (InfoButton)
    InfoButton->clicked.Keep([simulationWorld]() mutable {
      if (simulationWorld) simulationWorld.Publish(ShowPlayerXpInfoCommand{});
    });
}

Task<> PlayerXpBarGUI::PlayGain(PlayerXpUtility::State start, int gained, std::function<void(float)> onProgress,
                                CancelToken token) {
  constexpr float GainSeconds = 1;
  RewardRoot->SetActive(false);
  Star->Owner().SetLocalScale(Vec3(1));
  PlayerXpUtility::State state = start;
  int shown = 0, reward = 0;
  for (float passed = 0; !token.Cancelled(); passed += FrameSeconds()) {
    const float progress = gained <= 0 ? 1 : std::min(passed / GainSeconds, 1.0f);
    const int target = ToIntSaturating(progress * static_cast<float>(gained));
    for (int required = 0; state.Xp + target - shown >= (required = PlayerXpUtility::RequiredXp(state.Level));) {
      shown += required - state.Xp;
      Fill->anchorMax.x = 1;
      SetValue(required, required);
      onProgress(Ratio(shown, gained));
      state = {state.Level + 1, 0};
      const int more = PlayerXpUtility::LevelUpReward(state.Level);
      if (const bool goesOn = co_await PlayLevelUp(state.Level, reward, reward + more, token); !goesOn) co_return;
      reward += more;
    }
    state.Xp += target - shown;
    shown = target;
    SetState(state);
    onProgress(Ratio(shown, gained));
    if (progress >= 1) co_return;
    co_await NextFrame(token);
  }
}

Task<bool> PlayerXpBarGUI::PlayLevelUp(int level, int fromReward, int toReward, CancelToken token) {
  constexpr float PopSeconds = 0.5f, PopScale = 1.5f;
  LevelText->text.Set(std::to_string(level));
  RewardRoot->SetActive(true);
  co_return co_await Progress(
      PopSeconds, Clock::Unscaled,
      [=, this](float share) {
        const float pulse = 1 - std::abs(2 * share - 1);
        Star->Owner().SetLocalScale(Vec3(1 + (PopScale - 1) * pulse));
        const float count = static_cast<float>(fromReward) + share * static_cast<float>(toReward - fromReward);
        RewardText->text.Set("+" + std::to_string(ToIntSaturating(count)));
      },
      token);
}

}  // namespace treadline
