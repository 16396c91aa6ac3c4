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
    retry_ = nextDelay_;
    nextDelay_ = std::min(nextDelay_ * 2, MaxDelay);
  });
  Start();
}

void LevelPlayMediationService::Start() { ads_.Start(settings_.AppKey.Key(), {}); }

void LevelPlayMediationService::OnReady() {
  if (std::exchange(isInitialized_, true)) return;
  retry_ = 0;
  for (const AdPlacementConfig& place : settings_.Placements) {
    if (place.Format == AdFormat::None || Find(place.Format, place.InGamePlacementId)) continue;
    places_.push_back(
        {place.Format, place.InGamePlacementId, std::make_unique<AdKeeper>(ads_, place.Format, place.Placement())});
  }
}

void LevelPlayMediationService::Tick(float seconds, float unscaledSeconds, bool hasFocus) {
  if (retry_ > 0 && (retry_ -= seconds) <= 0) Start();
  for (const Place& place : places_) place.keeper->Tick(unscaledSeconds, hasFocus);
}

AdKeeper* LevelPlayMediationService::Find(AdFormat format, std::string_view placement) const {
  const auto found = std::ranges::find_if(
      places_, [&](const Place& place) { return place.format == format && place.id == placement; });
  return found == places_.end() ? nullptr : found->keeper.get();
}

bool LevelPlayMediationService::HasAd(AdFormat format, std::string_view placement) const {
  const AdKeeper* keeper = Find(format, placement);
  return keeper && keeper->HasAd();
}

void LevelPlayMediationService::ShowRewardedVideo(std::string_view placement, std::function<void()> onSuccess,
                                                  std::function<void()> onFail) {
  AdKeeper* keeper = Find(AdFormat::RewardedVideo, placement);
  if (!keeper) return onFail();
  keeper->Show([onSuccess = std::move(onSuccess), onFail = std::move(onFail)](const RewardedAdOutcome& outcome) {
    outcome.Result == RewardedAdResult::Rewarded ? onSuccess() : onFail();
  });
}

Task<RewardedAdOutcome> LevelPlayMediationService::ShowRewardedVideo(std::string placement) {
  AdKeeper* keeper = Find(AdFormat::RewardedVideo, placement);
  if (!keeper) co_return RewardedAdOutcome{RewardedAdResult::DisplayFailed, {}, 0};
  Completion<RewardedAdOutcome> ended;
  keeper->Show([ended](const RewardedAdOutcome& outcome) mutable { ended.Set(outcome); });
  co_return co_await ended.Wait();
}

void LevelPlayMediationService::ShowInterstitial(std::string_view placement) {
  if (AdKeeper* keeper = Find(AdFormat::Interstitial, placement)) keeper->Show([](const RewardedAdOutcome&) {});
}

void LevelPlayMediationService::EnsureRewardedVideoLoaded(std::string_view placement) {
  if (AdKeeper* keeper = Find(AdFormat::RewardedVideo, placement)) keeper->EnsureLoaded();
}

RewardedAdEcpm LevelPlayMediationService::GetRewardedVideoEcpm(std::string_view placement) const {
  const AdKeeper* keeper = Find(AdFormat::RewardedVideo, placement);
  return keeper ? keeper->LoadedEcpm() : RewardedAdEcpm{};
}

bool LevelPlayMediationService::HasBanner(std::string_view placement) const {
  const AdKeeper* keeper = Find(AdFormat::Banner, placement);
  return keeper && keeper->IsLoaded();
}
void LevelPlayMediationService::ShowBanner(std::string_view placement) {
  if (AdKeeper* keeper = Find(AdFormat::Banner, placement)) keeper->ShowBanner();
}
void LevelPlayMediationService::HideBanner(std::string_view placement) {
  if (AdKeeper* keeper = Find(AdFormat::Banner, placement)) keeper->HideBanner();
}

}  // namespace treadline
