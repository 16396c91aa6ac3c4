#include "ui/hud/victory_gui.h"

#include <algorithm>
#include <chrono>
#include <string>

#include "components/text_keys.h"
#include "core/numbers.h"
#include "ecs/system.h"
#include "engine/engine.h"
#include "engine/localization.h"
#include "game/common/level_difficulty.h"

namespace treadline {

namespace {

using std::chrono::milliseconds;

/// Falls in from large to its own size, a little too small at first when it overshoots.
FrameWait ScaleIn(Ref<Object> target, float from, float overshoot, float seconds, std::function<void(float)> setAlpha,
                  CancelToken token) {
  constexpr float OpaqueAt = 0.4f;
  const auto pose = [=](float share) {
    const float left = share - 1;
    const float eased = 1 + (overshoot + 1) * left * left * left + overshoot * left * left;
    target->SetLocalScale(Vec3(from + (1 - from) * eased));
    setAlpha(std::min(share / OpaqueAt, 1.0f));
  };
  return Progress(seconds, Clock::Unscaled, pose, std::move(token));
}

/// What is still to come in green, then what is there.
void SetValue(Label& text, int additional, int base, float share) {
  const int moved = ToIntSaturating(static_cast<float>(additional) * share), left = additional - moved;
  const std::string shown = std::to_string(base + moved);
  text.text.Set(left <= 0 ? shown : "<color=#13D40E>" + std::to_string(left) + " +</color> " + shown);
}

}  // namespace

void VictoryGUI::OnCreate(Universe& worlds) {
  ResultGUI::OnCreate(worlds);
  completed_ = universe.SimulationWorld.Subscribe<LevelCompletedMessage>(
      [this](const LevelCompletedMessage& message) { OnLevelCompletedAdded(message); });
}

void VictoryGUI::OnEntityInitializationCompleted(World simulationWorld) {
  ResultGUI::OnEntityInitializationCompleted(simulationWorld);
  world.CreateEntity().Set<VictoryGUI>(Ref<VictoryGUI>(this));
}

void VictoryGUI::OnLevelCompletedAdded(const LevelCompletedMessage& message) {
  FillRewards();
  FillStars(message.Stars, message.PreviousStars);
  const GameplayStatRewardComponent reward =
      HasGameplayStatReward(world) ? GetGameplayStatReward(world) : GameplayStatRewardComponent{};
  TechRewardText->text.Set(std::to_string(reward.TechCurrency));
  PremiumRewardText->text.Set(std::to_string(reward.PremiumCurrency));
  StarsText->text.Set(std::to_string(message.Stars));
  const bool isFirstWin = reward.PremiumCurrency > 0;
  for (const Ref<Object>& object : LevelCompletedObjects) object->SetActive(isFirstWin);
  ContentTransform->SetHeight(isFirstWin ? 582 : 486);
  FillDifficulty();
  Detach(Present(), "victory screen");
}

void VictoryGUI::FillStars(int stars, int previousStars) {
  const int slots = static_cast<int>(std::min(StarImages.size(), StarDropImages.size()));
  starDropFrom_ = std::clamp(previousStars, 0, slots);
  starDropTo_ = std::clamp(stars, 0, slots);
  for (int i = 0; i < slots; ++i) {
    const bool wasEarned = i < std::min(starDropFrom_, starDropTo_);
    StarImages[static_cast<size_t>(i)]->sprite = wasEarned ? EarnedStarSprite : EmptyStarSprite;
    StarDropImages[static_cast<size_t>(i)]->Owner().SetActive(false);
  }
}

void VictoryGUI::FillDifficulty() {
  XpMultiplierText->Owner().SetActive(false);
  DifficultyStamp->Owner().SetActive(xpReward.HasDifficulty);
  DifficultyStamp->alpha = 0;
  DifficultyText->text.Set(LevelDifficultyUtility::Label(xpReward.Difficulty));
  DifficultyText->text.style.color = LevelDifficultyUtility::Color(xpReward.Difficulty);
}

Task<> VictoryGUI::Present() {
  const CancelToken token = AliveToken();
  co_await AwaitTank(token);
  if (token.Cancelled()) co_return;
  OnShow();
  co_await DropStars(token);
  if (token.Cancelled()) co_return;
  if (xpReward.HasDifficulty)
    co_await PressStamp(token);
  else
    co_await Delay(milliseconds(STAMP_DELAY_MILLISECONDS), Clock::Unscaled, token);
  if (token.Cancelled()) co_return;
  co_await PlayXp(token);
}

Task<> VictoryGUI::DropStars(CancelToken token) {
  if (starDropFrom_ >= starDropTo_) co_return;
  if (const bool goesOn = co_await Delay(milliseconds(STAMP_DELAY_MILLISECONDS), Clock::Unscaled, token); !goesOn)
    co_return;
  for (int i = starDropFrom_; i < starDropTo_; ++i) {
    const Ref<Image> star = StarImages[static_cast<size_t>(i)], drop = StarDropImages[static_cast<size_t>(i)];
    star->Owner().MoveLast();
    drop->Owner().SetActive(true);
    const auto fade = [drop](float alpha) { drop->alpha = alpha; };
    const bool hasLanded =
        co_await ScaleIn(drop->Owner(), STAR_DROP_START_SCALE, STAR_DROP_OVERSHOOT, STAR_DROP_DURATION, fade, token);
    if (!hasLanded) co_return;
    star->sprite = EarnedStarSprite;
    drop->Owner().SetActive(false);
  }
}

Task<> VictoryGUI::PressStamp(CancelToken token) {
  const bool isHard = xpReward.Difficulty >= LevelDifficultyEnum::Hard;
  const float from = isHard ? STAR_DROP_START_SCALE : 1.3f;
  const Ref<UiGroup> stamp = DifficultyStamp;
  if (const bool goesOn = co_await Delay(milliseconds(STAMP_DELAY_MILLISECONDS), Clock::Unscaled, token); !goesOn)
    co_return;
  const auto fade = [stamp](float alpha) { stamp->alpha = alpha; };
  const bool isPressed =
      co_await ScaleIn(stamp->Owner(), from, isHard ? STAR_DROP_OVERSHOOT : 0, isHard ? 0.3f : 0.2f, fade, token);
  if (!isPressed) co_return;
  const std::string multiplier =
      Engine::Current().Get<Localization>().Number(static_cast<double>(xpReward.Multiplier), 1);
  XpMultiplierText->text.Set(LocalizedText(LocalizationKeys::xp_multiplier).With("0", multiplier).Text());
  XpMultiplierText->Owner().SetActive(true);
}

void VictoryGUI::StartRewardPresentation(GameplayStatRewardComponent reward,
                                         AdditionalGameplayStatRewardComponent additional) {
  Detach(PresentReward(reward, additional), "doubled reward");
}

Task<> VictoryGUI::PresentReward(GameplayStatRewardComponent reward, AdditionalGameplayStatRewardComponent additional) {
  const CancelToken token = AliveToken();
  DoubleRewardObject->SetActive(false);
  // The way on takes its room.
  UiRect& next = *First->Owner().Find<UiRect>();
  const UiRect& gone = *DoubleRewardObject->Find<UiRect>();
  const float right = next.position.x + next.sizeDelta.x / 2, left = gone.position.x - gone.sizeDelta.x / 2;
  next.position.x = (left + right) / 2;
  next.sizeDelta.x = right - left;
  const auto show = [=, this](float share) {
    SetValue(*TechRewardText, additional.TechCurrency, reward.TechCurrency, share);
    SetValue(*EnemiesKilledRewardText, additional.SoftCurrency, reward.SoftCurrency, share);
  };
  show(0);
  if (const bool goesOn = co_await Delay(milliseconds(1000), Clock::Unscaled, token); !goesOn) co_return;
  co_await Progress(0.5f, Clock::Unscaled, show, token);
}

class VictoryGUISystem final : public ecs::ExecuteSystem {
 public:
  explicit VictoryGUISystem(Universe& universe) : ExecuteSystem(universe.SimulationWorld) {
    Steps().When(world.GetTrigger<AdditionalGameplayStatRewardComponent>().WhenAdded(), &VictoryGUISystem::OnDoubled);
  }

 private:
  void OnDoubled() {
    if (!world.HasSingleton<VictoryGUI>() || !HasGameplayStatReward(world)) return;
    world.GetSingleton<VictoryGUI>()->StartRewardPresentation(GetGameplayStatReward(world),
                                                              GetAdditionalGameplayStatReward(world));
  }
};
SYSTEM(VictoryGUISystem)

}  // namespace treadline
