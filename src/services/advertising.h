#pragma once

#include <functional>
#include <memory>
#include <string_view>

#include "components/prelude.h"
#include "components/universe.h"
#include "ecs/system.h"

namespace treadline {

/// What shows advertisements for the game. Exactly one of the two callbacks comes for each video.
struct IAdController {
  virtual ~IAdController() = default;
  virtual bool IsInitialized() const = 0;
  virtual bool HasRewardedVideo(std::string_view placement) const = 0;
  virtual void ShowRewardedVideo(std::string_view placement, std::function<void()> onSuccess,
                                 std::function<void()> onFail) = 0;
  virtual bool HasInterstitial(std::string_view placement) const = 0;
  virtual void ShowInterstitial(std::string_view placement) = 0;
};

/// The system that shows videos, with a provider of its own in place of the app world's.
std::unique_ptr<ecs::ISystem> MakeRewardedVideoSystem(Universe& universe, IAdController& fixedController);

struct AdControllerLookup {
  /// None before there is one. Developers have one that pays for every video at once.
  static IAdController* Get(const World& appWorld);
};

}  // namespace treadline
