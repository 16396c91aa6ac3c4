#include "services/ad_mediation.h"

#include <algorithm>

#include "toolbox/settings_file.h"

namespace treadline {

NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(AdPlacement, UnitId, PlacementName)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(AdPlacementConfig, InGamePlacementId, Format, IOSPlacement,
                                                AndroidPlacement)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(AppKeyConfig, IOSAppKey, AndroidAppKey)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(LevelPlaySettings, AppKey, Placements)

LevelPlayMediationService::LevelPlayMediationService(Ads& ads)
    : ads_(ads), settings_(toolbox::JsonSettingsLoader<LevelPlaySettings>::Instance()) {
  static constexpr float MaxDelay = 60;
  ready_ = ads_.ready.Add([this] { OnReady(); });
  failed_ = ads_.failed.Add([this] {
    retryDelay_ = nextRetryDelay_;
    nextRetryDelay_ = std::min(nextRetryDelay_ * 2, MaxDelay);
  });
  Start();
}

void LevelPlayMediationService::Start() { ads_.Start(settings_.AppKey.Key(), {}); }

/// Creates the slots, one for each placement, when the provider has started.
void LevelPlayMediationService::OnReady() {
  if (isInitialized_) return;
  isInitialized_ = true;
  retryDelay_ = 0;
  for (const AdPlacementConfig& config : settings_.Placements) {
    // The game's name for the placement. `config.Placement()` has the names that the provider uses.
    const bool hasSlot = Find(config.Format, config.InGamePlacementId) != nullptr;
    if (config.Format == AdFormat::None || hasSlot) continue;
    slots_.push_back(
        {config.Format, config.InGamePlacementId, std::make_unique<AdSlot>(ads_, config.Format, config.Placement())});
  }
}

void LevelPlayMediationService::Tick(float seconds, float unscaledSeconds, bool hasFocus) {
  if (retryDelay_ > 0) {
    retryDelay_ -= seconds;
    if (retryDelay_ <= 0) Start();
  }
  for (const NamedSlot& each : slots_) each.slot->Tick(unscaledSeconds, hasFocus);
}

AdSlot* LevelPlayMediationService::Find(AdFormat format, std::string_view placement) const {
  const auto found = std::ranges::find_if(
      slots_, [&](const NamedSlot& each) { return each.format == format && each.id == placement; });
  return found == slots_.end() ? nullptr : found->slot.get();
}

bool LevelPlayMediationService::HasAd(AdFormat format, std::string_view placement) const {
  const AdSlot* slot = Find(format, placement);
  return slot && slot->HasAd();
}

void LevelPlayMediationService::ShowRewardedVideo(std::string_view placement, std::function<void()> onSuccess,
                                                  std::function<void()> onFail) {
  AdSlot* slot = Find(AdFormat::RewardedVideo, placement);
  if (!slot) return onFail();
  slot->Show([onSuccess = std::move(onSuccess), onFail = std::move(onFail)](const RewardedAdOutcome& outcome) {
    outcome.Result == RewardedAdResult::Rewarded ? onSuccess() : onFail();
  });
}

Task<RewardedAdOutcome> LevelPlayMediationService::ShowRewardedVideo(std::string placement) {
  AdSlot* slot = Find(AdFormat::RewardedVideo, placement);
  if (!slot) co_return RewardedAdOutcome{RewardedAdResult::DisplayFailed, {}, 0};
  Completion<RewardedAdOutcome> ended;
  slot->Show([ended](const RewardedAdOutcome& outcome) mutable { ended.Set(outcome); });
  co_return co_await ended.Wait();
}

void LevelPlayMediationService::ShowInterstitial(std::string_view placement) {
  if (AdSlot* slot = Find(AdFormat::Interstitial, placement)) slot->Show([](const RewardedAdOutcome&) {});
}

void LevelPlayMediationService::EnsureRewardedVideoLoaded(std::string_view placement) {
  if (AdSlot* slot = Find(AdFormat::RewardedVideo, placement)) slot->EnsureLoaded();
}

RewardedAdEcpm LevelPlayMediationService::GetRewardedVideoEcpm(std::string_view placement) const {
  const AdSlot* slot = Find(AdFormat::RewardedVideo, placement);
  return slot ? slot->LoadedEcpm() : RewardedAdEcpm{};
}

bool LevelPlayMediationService::HasBanner(std::string_view placement) const {
  const AdSlot* slot = Find(AdFormat::Banner, placement);
  return slot && slot->IsLoaded();
}
void LevelPlayMediationService::ShowBanner(std::string_view placement) {
  if (AdSlot* slot = Find(AdFormat::Banner, placement)) slot->ShowBanner();
}
void LevelPlayMediationService::HideBanner(std::string_view placement) {
  if (AdSlot* slot = Find(AdFormat::Banner, placement)) slot->HideBanner();
}

}  // namespace treadline
