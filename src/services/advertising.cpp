#include "services/advertising.h"

#include <memory>

#include "components/purchases.h"
#include "components/shop.h"
#include "data/database/database_world.h"
#include "ecs/system.h"
#include "engine/engine.h"
#include "engine/services.h"
#include "messages/advertising.h"

namespace treadline {

namespace {

class InstantAdController final : public IAdController {
  bool IsInitialized() const override { return true; }
  bool HasRewardedVideo(std::string_view) const override { return true; }
  void ShowRewardedVideo(std::string_view, std::function<void()> onSuccess, std::function<void()>) override {
    onSuccess();
  }
  bool HasInterstitial(std::string_view) const override { return false; }
  void ShowInterstitial(std::string_view) override {}
};

/// Speaks to the advertising service: one video is kept ready, and one is shown at a time.
class LevelPlayAdController final : public Referable, public IAdController {
 public:
  explicit LevelPlayAdController(Ads& ads) : video_(ads.Create(AdFormat::RewardedVideo, "reward_video")) {
    video_->rewarded.Keep([this](const AdInfo&) { isEarned_ = true; });
    video_->closed.Keep([this](const AdInfo&) { Answer(isEarned_); });
    video_->displayFailed.Keep([this](int) { Answer(false); });
    ready_ = ads.ready.Add([this] { isInitialized_ = true; });
    ads.Start("treadline", {});
    video_->Load();
  }

  bool IsInitialized() const override { return isInitialized_; }
  bool HasRewardedVideo(std::string_view) const override { return !onSuccess_ && video_->IsReady(); }
  void ShowRewardedVideo(std::string_view placement, std::function<void()> onSuccess,
                         std::function<void()> onFail) override {
    if (!HasRewardedVideo(placement)) return onFail();
    onSuccess_ = std::move(onSuccess);
    onFail_ = std::move(onFail);
    isEarned_ = false;
    video_->Show(placement);
  }
  bool HasInterstitial(std::string_view) const override { return false; }
  void ShowInterstitial(std::string_view) override {}

 private:
  void Answer(bool isEarned) {
    video_->Load();
    const auto answer = std::exchange(isEarned ? onSuccess_ : onFail_, nullptr);
    onSuccess_ = onFail_ = nullptr;
    if (answer) answer();
  }
  std::unique_ptr<AdUnit> video_;
  Signal<>::Connection ready_;
  std::function<void()> onSuccess_, onFail_;
  bool isInitialized_ = false, isEarned_ = false;
};

}  // namespace

IAdController* AdControllerLookup::Get(const World& appWorld) {
  static InstantAdController instant;
  if (Engine::Current().Config().devBuild) return &instant;
  return appWorld.Has<IAdController>() ? appWorld.Get<IAdController>().Get() : nullptr;
}

class LevelPlaySystem final : public ecs::ExecuteSystem {
 public:
  explicit LevelPlaySystem(Universe& universe)
      : ExecuteSystem(universe.AppWorld), controller_(Engine::Current().Get<Services>().Get<Ads>()) {
    world.Set<IAdController>(Ref<IAdController>(&controller_));
    IsEnabled = false;
  }

 private:
  LevelPlayAdController controller_;
};
SYSTEM(LevelPlaySystem)

/// Marks what a video could pay for at the moment.
class AdvertSystem final : public ecs::ExecuteSystem {
 public:
  explicit AdvertSystem(Universe& universe)
      : ExecuteSystem(universe.AppWorld),
        videos_(DatabaseWorld::GetWorld()
                    .GetEntities()
                    .With<ShopVideoRewardComponent>()
                    .With<VideoPlacementNameComponent>()
                    .AsSet()) {
    Steps()
        .EachBuffered(
            DatabaseWorld::GetWorld().GetEntities().WhenAdded<PresenterComponent>().WhenChanged<PresenterComponent>(),
            &AdvertSystem::OnPresented)
        .Signal<ShowInterstitialCommand>(&AdvertSystem::OnInterstitial);
    Poll();
  }

 private:
  void OnUpdate() override {
    if (Engine::Current().Now().unscaledTime > lastPoll_ + secondsBetween_) Poll();
    RunSteps();
  }

  void Poll() {
    lastPoll_ = Engine::Current().Now().unscaledTime;
    const IAdController* ads = AdControllerLookup::Get(world);
    for (const Entity video : videos_) {
      const bool isReady = ads && ads->IsInitialized() && ads->HasRewardedVideo(GetVideoPlacementName(video).Value);
      SetCanBePurchased(video, isReady);
    }
  }

  /// Looks more often while somebody looks at the offer.
  void OnPresented(Entity offer) { secondsBetween_ = GetPresenter(offer).Value.IsEmpty() ? 5 : 1; }

  void OnInterstitial() {
    if (IAdController* ads = AdControllerLookup::Get(world)) ads->ShowInterstitial("interstitial");
  }

  ecs::EntitySet videos_;
  double lastPoll_ = 0, secondsBetween_ = 5;
};
SYSTEM(AdvertSystem)

}  // namespace treadline
